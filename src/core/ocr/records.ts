export interface OcrOptions {
  /** Both engines read French, whatever is asked for. */
  lang?: string | undefined;
  /** Gets a fraction from 0 to 1. */
  onProgress?: ((progress: number) => void) | undefined;
  /** Of the whole recognition; each engine has a limit of its own. */
  timeoutMs?: number | undefined;
}

export interface OcrEngine {
  /** The text on a picture, empty when there is none. */
  recognize: (image: Blob, options?: OcrOptions) => Promise<string>;
}
