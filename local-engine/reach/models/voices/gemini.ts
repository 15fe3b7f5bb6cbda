/*
 * Speaks through Gemini's generateContent call, asked for audio instead of text. The sound comes
 * back as inline data inside the answer, so it is dug out, given to asWav with its sample rate and
 * returned as WAV.
 */
import { textIn } from '../../../base/http/input';
import { Refusal } from '../../../base/http/refusal';
import { askGemini, findInlineData, GEMINI } from '../gemini';
import { named, type VoiceService } from './service';
import { asWav } from './wav';

const voices =
  'Kore Puck Charon Zephyr Fenrir Leda Orus Aoede Callirrhoe Autonoe Enceladus Iapetus Umbriel Algieba Despina Erinome Algenib Rasalgethi Laomedeia Achernar Alnilam Schedar Gacrux Pulcherrima Achird Zubenelgenubi Vindemiatrix Sadachbia Sadaltager Sulafat';

export const gemini: VoiceService = {
  url: GEMINI,
  key: 'tts.geminiKey',
  // The names are fixed here, so listing makes no request and needs no key.
  listVoices: async () => named(...voices.split(' ')),
  async speak(access, { text, voice }) {
    const model = textIn(access.settings, 'model') || 'gemini-2.5-flash-preview-tts';
    const voiceName = voice || 'Kore';
    const answer = await askGemini(access, `/models/${model}:generateContent`, {
      contents: [{ parts: [{ text }] }],
      generationConfig: {
        responseModalities: ['AUDIO'],
        speechConfig: { voiceConfig: { prebuiltVoiceConfig: { voiceName } } },
      },
    });
    const [sound] = findInlineData(answer);
    if (!sound) throw new Refusal(400, 'server_failed', 'The service has sent no sound.');
    // The rate stands in the mime type: "audio/L16;rate=16000" gives 16000, and without one 24000
    // is assumed. A wrong rate would play the speech too fast or too slow.
    const rate = Number(/rate=(\d+)/.exec(sound.mime)?.[1] ?? 24_000);
    return { content: asWav(sound.content, rate), mime: 'audio/wav' };
  },
};
