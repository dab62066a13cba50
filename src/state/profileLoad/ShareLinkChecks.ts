import { logger } from '../../core/logging/logger';
import { getProviderProfileSourceSignature } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { isLinkvaneExpiredError } from '../../providers/linkvane/LinkvaneExpiredError';
import { requiresLocalProviderCredentials } from '../../providers/profileCredentials';
import type { ProfilesController } from '../profiles/ProfilesController';
import type { CatalogueLoaders } from './CatalogueLoads';
import { readShareLink } from './ShareLinks';

const CHECK_INTERVAL_MS = 300_000;

export interface ShareLinkCheckServices {
  loaders: CatalogueLoaders;
  profiles: Pick<
    ProfilesController,
    'getProfiles' | 'isProfileSourceCurrent' | 'updateProfileInfo' | 'removeProfileIf'
  >;
  tellOfExpiry(profile: ProviderProfile): void;
}

const shareLinksOf = (profiles: readonly ProviderProfile[]) =>
  profiles.filter((profile) => profile.type === 'linkvane' && !requiresLocalProviderCredentials(profile));

/** Keeps an eye on share links: they expire, and their profile goes with them. */
export class ShareLinkChecks {
  readonly #services: ShareLinkCheckServices;
  #key = '';
  #end: Off | undefined;

  constructor(services: ShareLinkCheckServices) {
    this.#services = services;
  }

  /** Checks at once whenever a link has come or changed. */
  follow(profiles: readonly ProviderProfile[]): void {
    const key = shareLinksOf(profiles)
      .map(({ id, url }) => `${id}:${url}`)
      .sort()
      .join('|');
    if (key === this.#key) return;
    this.stop();
    this.#key = key;
    if (!key) return;
    let isOver = false;
    let isRunning = false;
    const check = async () => {
      if (isRunning) return;
      isRunning = true;
      await this.#checkAll(() => isOver);
      isRunning = false;
    };
    const stopTimer = clock.setRepeating(() => void check(), CHECK_INTERVAL_MS);
    this.#end = () => {
      isOver = true;
      stopTimer();
    };
    void check();
  }

  stop(): void {
    this.#key = '';
    this.#end?.();
    this.#end = undefined;
  }

  async #checkAll(isOver: () => boolean): Promise<void> {
    for (const profile of shareLinksOf(this.#services.profiles.getProfiles())) {
      if (isOver()) return;
      await this.#checkLink(profile, isOver);
    }
  }

  async #checkLink(profile: ProviderProfile, isOver: () => boolean): Promise<void> {
    const { loaders, profiles, tellOfExpiry } = this.#services;
    const signature = getProviderProfileSourceSignature(profile);
    const isSameLink = () => profiles.isProfileSourceCurrent(profile.id, signature);
    let isExpired: boolean;
    try {
      const account = await readShareLink(profile, loaders, { noCache: true, logFailure: false });
      isExpired = account.isExpired;
      if (!isOver() && isSameLink()) profiles.updateProfileInfo(profile.id, account.providerInfo);
    } catch (error) {
      isExpired = isLinkvaneExpiredError(error);
      if (!isExpired) logger.warn('Linkvane validity check failed:', error);
    }
    // Asked when its turn comes: a link that was replaced meanwhile must stay.
    if (!isExpired || isOver()) return;
    if (await profiles.removeProfileIf(profile.id, isSameLink)) tellOfExpiry(profile);
  }
}
