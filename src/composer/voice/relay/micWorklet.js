// Runs beside the page, on the thread of the sound: it hands on what the microphone hears.
class TolvaMic extends AudioWorkletProcessor {
  process([[channel] = []]) {
    // The browser uses the same memory for the next block.
    if (channel) this.port.postMessage(channel.slice());
    return true;
  }
}

registerProcessor('tolva-mic', TolvaMic);
