import { deviceFacts } from './deviceFacts';

/** How a phone may be turned. A browser window on a desktop rejects both. */
export const orientation = deviceFacts.isTV
  ? null
  : {
      async unlock(): Promise<void> {
        screen.orientation.unlock();
      },
      async lockPortraitUp(): Promise<void> {
        // The published types left the method out.
        const lockable = screen.orientation as ScreenOrientation & { lock(to: string): Promise<void> };
        await lockable.lock('portrait-primary');
      },
    };
