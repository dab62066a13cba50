/** Talks to a browser that was started with "--remote-debugging-pipe": one message after another, each ended by a zero. */
export class BrowserPipe {
  /** @type {Map<number, (result: any) => void>} */
  #waiting = new Map();
  /** @type {Map<string, (params: any) => void>} */
  #listeners = new Map();
  #lastId = 0;
  #commands;
  /** A browser answers as soon as it runs, before it has a window. */
  hasAnswered = false;

  /** @param {import('node:child_process').ChildProcess} browser its pipes 3 and 4 are open */
  constructor(browser) {
    this.#commands = /** @type {import('node:stream').Writable} */ (browser.stdio[3]);
    const replies = /** @type {import('node:stream').Readable} */ (browser.stdio[4]);
    // They break when the browser ends, which its owner hears of anyway.
    this.#commands.on('error', () => {});
    replies.on('error', () => {});
    let unread = '';
    replies.setEncoding('utf8').on('data', (text) => {
      this.hasAnswered = true;
      const messages = (unread + text).split('\0');
      unread = messages.pop() ?? '';
      for (const message of messages) {
        const { id, result, method, params } = JSON.parse(message);
        this.#listeners.get(method)?.(params);
        this.#waiting.get(id)?.(result ?? {});
        this.#waiting.delete(id);
      }
    });
  }

  /**
   * A failure gives an empty result.
   * @param {string} method
   * @param {object} [params]
   * @param {string} [sessionId] of the page that is meant
   * @returns {Promise<any>}
   */
  ask(method, params, sessionId) {
    this.#lastId += 1;
    const id = this.#lastId;
    this.#commands.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return new Promise((resolve) => this.#waiting.set(id, resolve));
  }

  /**
   * @param {string} event
   * @param {(params: any) => void} listener
   */
  on(event, listener) {
    this.#listeners.set(event, listener);
  }

  /** @returns {Promise<string | undefined>} */
  async findPage() {
    /** @type {{ targetInfos?: { type: string, targetId: string }[] }} */
    const { targetInfos = [] } = await this.ask('Target.getTargets');
    return targetInfos.find(({ type }) => type === 'page')?.targetId;
  }
}
