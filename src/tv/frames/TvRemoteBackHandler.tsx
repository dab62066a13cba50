import { isTV } from '../../core/device/runtimePlatform';
import { useHardwareBack } from '../../ui/ui';

/** Answers the remote's back key while it is on the screen; false leaves the key to the next handler. */
export function TvRemoteBackHandler({ enabled = true, onBack }: { enabled?: boolean; onBack(): boolean }) {
  useHardwareBack(onBack, isTV && enabled);
  return null;
}
