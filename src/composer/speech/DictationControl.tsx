export interface DictationControlProps {
  disabled: boolean;
  draft: string;
  onText: (text: string) => void;
  onAudio: (file: File) => void;
  onReplace: (text: string) => void;
}

export function DictationControl(_props: DictationControlProps) {
  return null;
}
