import { TvScreenShell } from '../../../tv/kit';
import { PinSetupScreen } from './PinSetupScreen';

/** The route "PinSetup", for televisions and phones. */
export function PinSetupScreenTV() {
  return (
    <TvScreenShell overscanSafe={false}>
      <PinSetupScreen />
    </TvScreenShell>
  );
}
