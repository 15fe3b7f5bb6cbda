/*
 * Speaks text with a Gemini model and returns the sound as a WAV file. The voices are a fixed
 * list, so listing them needs no request.
 */
import { ApiError } from '../../../base/http/apiError';
import { getText } from '../../../base/http/input';
import { callGemini, findInlineData, GEMINI_URL } from '../gemini';
import { toVoices, type VoiceService } from './voiceService';
import { toWav } from './wav';

/**
 * Separated by single spaces, at which `listVoices` splits the names.
 */
const voiceNames =
  'Kore Puck Charon Zephyr Fenrir Leda Orus Aoede Callirrhoe Autonoe Enceladus Iapetus Umbriel Algieba Despina Erinome Algenib Rasalgethi Laomedeia Achernar Alnilam Schedar Gacrux Pulcherrima Achird Zubenelgenubi Vindemiatrix Sadachbia Sadaltager Sulafat';

export const gemini: VoiceService = {
  url: GEMINI_URL,
  key: 'tts.geminiKey',
  listVoices: async () => toVoices(...voiceNames.split(' ')),
  async speak(access, { text, voice }) {
    const model = getText(access.settings, 'model') || 'gemini-2.5-flash-preview-tts';
    const voiceName = voice || 'Kore';
    const answer = await callGemini(access, `/models/${model}:generateContent`, {
      contents: [{ parts: [{ text }] }],
      generationConfig: {
        responseModalities: ['AUDIO'],
        speechConfig: { voiceConfig: { prebuiltVoiceConfig: { voiceName } } },
      },
    });
    // Only the first piece of inline data is used. An answer without any is reported as an error
    // instead of producing an empty file.
    const [audio] = findInlineData(answer);
    if (!audio) throw new ApiError(400, 'server_failed', 'The service did not send any sound.');
    // The sample rate comes from the MIME type: `rate=16000` gives 16000, and a type without a
    // rate gives 24000. `toWav` needs the right rate, or the speech would play too fast or too
    // slowly.
    const rate = Number(/rate=(\d+)/.exec(audio.mime)?.[1] ?? 24_000);
    return { content: toWav(audio.content, rate), mime: 'audio/wav' };
  },
};
