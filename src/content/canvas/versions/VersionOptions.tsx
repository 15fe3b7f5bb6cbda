import { type CanvasArtifact, defaultArtifactTitle } from '../artifacts';
import { groupVersions } from './subjects';

interface VersionOptionsProps {
  artifacts: CanvasArtifact[];
  /** Left out of the list. */
  except?: number;
  /** What else there is to say of a version. */
  note?: (artifact: CanvasArtifact, at: number) => (string | false)[];
}

/** The versions to choose from. What is no version of the same thing stands under a name of its own. */
export function VersionOptions({ artifacts, except, note = () => [] }: VersionOptionsProps) {
  const [first] = artifacts;
  const runs = groupVersions(artifacts).map(({ subject, versions }) => ({
    label: subject || (first && defaultArtifactTitle(first)),
    options: versions
      .filter(({ at }) => at !== except)
      .map(({ at, artifact }) => (
        <option key={artifact.id} value={at}>
          {[`v${artifact.version}`, ...note(artifact, at)].filter(Boolean).join(' · ')}
        </option>
      )),
  }));
  if (runs.length === 1) return runs[0]?.options;
  return runs.map(
    ({ label, options }) =>
      options.length > 0 && (
        <optgroup key={options[0]?.key} label={label}>
          {options}
        </optgroup>
      ),
  );
}
