/** One text that this device keeps. */
export interface StoredText {
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  delete(): Promise<void>;
}
