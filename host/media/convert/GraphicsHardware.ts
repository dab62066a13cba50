import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { GRAPHICS_ENCODERS, type GraphicsEncoder } from './graphicsEncoders';

const run = promisify(execFile);

/** A driver that hangs may not keep people from their film. */
const PATIENCE_MS = 3000;

/** Finds out once whether the graphics hardware encodes pictures. */
export class GraphicsHardware {
  readonly #ffmpeg: string;
  readonly #encoders: readonly GraphicsEncoder[];
  #answer: Promise<GraphicsEncoder | null> | null = null;

  constructor(ffmpeg: string, encoders = GRAPHICS_ENCODERS[process.platform] ?? []) {
    this.#ffmpeg = ffmpeg;
    this.#encoders = encoders;
  }

  /** Null: the processor has to do it. */
  encoder(): Promise<GraphicsEncoder | null> {
    this.#answer ??= this.#try();
    return this.#answer;
  }

  /** It answered at first and failed with a real picture. */
  giveUp(): void {
    this.#answer = Promise.resolve(null);
  }

  async #try(): Promise<GraphicsEncoder | null> {
    const answers = await Promise.all(this.#encoders.map((encoder) => this.#encodes(encoder)));
    return this.#encoders.find((_, index) => answers[index]) ?? null;
  }

  async #encodes({ device, upload, arguments: options }: GraphicsEncoder): Promise<boolean> {
    const picture = ['-f', 'lavfi', '-i', 'color=size=640x360:duration=0.2', '-vf', upload];
    const command = ['-loglevel', 'quiet', '-nostdin', ...device, ...picture, ...options, '-f', 'null', '-'];
    return run(this.#ffmpeg, command, { timeout: PATIENCE_MS, killSignal: 'SIGKILL' }).then(
      () => true,
      () => false,
    );
  }
}
