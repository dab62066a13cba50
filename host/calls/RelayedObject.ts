import type { Frame } from '../../src/native/host/frames';

/** An object that another thread serves: frames go to it and come from it as they are. */
export abstract class RelayedObject {
  abstract readonly methods: string[];
  /** Names who takes its frames from now on. */
  abstract connect(receive: (frame: Frame) => void): void;
  abstract forward(frame: Frame): void;
  abstract close(): Promise<void>;
}
