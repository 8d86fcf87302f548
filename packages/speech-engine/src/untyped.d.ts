declare module '@echogarden/fvad-wasm' {
  /** Finds speech in frames of 10, 20 or 30 ms. */
  export interface VoiceDetector {
    HEAP16: Int16Array
    _malloc(bytes: number): number
    _free(address: number): void
    _fvad_new(): number
    _fvad_free(detector: number): void
    _fvad_set_mode(detector: number, mode: number): number
    _fvad_set_sample_rate(detector: number, rate: number): number
    _fvad_process(detector: number, samples: number, count: number): number
  }
  export default function load(): Promise<VoiceDetector>
}

declare module 'sherpa-onnx-node' {
  export interface Stream {
    acceptWaveform(sound: { samples: Float32Array; sampleRate: number }): void
  }
  export class OfflineRecognizer {
    static createAsync(config: object): Promise<OfflineRecognizer>
    createStream(): Stream
    decodeAsync(stream: Stream): Promise<{ text: string }>
  }
}
