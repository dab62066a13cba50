import http from 'node:http';
import net, { type NetConnectOpts, type Socket } from 'node:net';
import { Duplex } from 'node:stream';

const RADIO_START = Buffer.from('ICY');
const HTTP_START = Buffer.from('HTTP/1.0');

/** Old radio servers answer "ICY 200 OK", and speak HTTP but for that word. */
export function isRadioAnswer({ rawPacket }: { rawPacket?: Buffer }): boolean {
  return rawPacket?.subarray(0, RADIO_START.length).equals(RADIO_START) ?? false;
}

/** Opens connections on which that word reads as it should. */
export const radioAgent = Object.assign(new http.Agent(), {
  createConnection: (options: NetConnectOpts) => new RadioConnection(net.connect(options)),
});

class RadioConnection extends Duplex {
  readonly #socket: Socket;

  constructor(socket: Socket) {
    super();
    this.#socket = socket;
    socket.once('data', (start) => {
      const isRadio = isRadioAnswer({ rawPacket: start });
      this.push(isRadio ? Buffer.concat([HTTP_START, start.subarray(RADIO_START.length)]) : start);
      socket.on('data', (piece) => this.push(piece) || socket.pause());
    });
    socket.on('end', () => this.push(null));
    socket.on('error', (error) => this.destroy(error));
    socket.on('close', () => this.destroy());
  }

  override _read(): void {
    this.#socket.resume();
  }

  override _write(piece: Buffer, _encoding: BufferEncoding, done: () => void): void {
    this.#socket.write(piece, done);
  }

  override _destroy(error: Error | null, done: (error: Error | null) => void): void {
    this.#socket.destroy();
    done(error);
  }
}
