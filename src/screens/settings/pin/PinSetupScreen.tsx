import { isTV } from '../../../core/device/runtimePlatform';
import { PhonePinForm } from './PhonePinForm';
import { TvPinForm } from './TvPinForm';
import { usePinSetup } from './usePinSetup';

/** Sets, changes and removes the parental PIN, and unlocks adult content with it. */
export function PinSetupScreen() {
  const setup = usePinSetup();
  return isTV ? <TvPinForm {...setup} /> : <PhonePinForm {...setup} />;
}
