// Runs on the audio thread and sends the microphone's samples to the page.
class TolvaMic extends AudioWorkletProcessor {
  process([[channel] = []]) {
    // Copies the samples, because the browser reuses the memory for the next block.
    if (channel) this.port.postMessage(channel.slice());
    return true;
  }
}

registerProcessor('tolva-mic', TolvaMic);
