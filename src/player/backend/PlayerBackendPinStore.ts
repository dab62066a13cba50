import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { createPublishedValue } from '../../core/publishedValue';
import {
  loadPlayerBackendPins,
  type PlayerBackendPins,
  type PlayerBackendPinTarget,
  savePlayerBackendPins,
  setPlayerBackendPin,
} from './playerBackendPins';

/** The pins in memory and on the device. A pin counts at once, also when it comes before the stored ones are read. */
export class PlayerBackendPinStore {
  readonly published = createPublishedValue<PlayerBackendPins>({});
  readonly #changes: ((pins: PlayerBackendPins) => PlayerBackendPins)[] = [];
  #reading: Promise<void> | null = null;

  load(): Promise<void> {
    this.#reading ??= this.#read().catch((error) => {
      this.#reading = null;
      throw error;
    });
    return this.#reading;
  }

  async setPin(target: PlayerBackendPinTarget, type: PlayerType | null): Promise<void> {
    const change = (pins: PlayerBackendPins) => setPlayerBackendPin(pins, target, type);
    this.#changes.push(change);
    this.published.set(change(this.published.get()));
    // Written over pins that were never read, the map would lose them.
    await this.load();
    await savePlayerBackendPins(this.published.get());
  }

  async #read(): Promise<void> {
    const stored = await loadPlayerBackendPins();
    this.published.set(this.#changes.reduce((pins, change) => change(pins), stored));
  }
}
