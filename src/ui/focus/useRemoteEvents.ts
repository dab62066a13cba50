import { useContext, useEffect, useEffectEvent } from 'react';
import type { RemoteEvent } from './RemoteControl';
import { FocusRootContext, remoteControl } from './remote';

/** Hears every event of the remote while its route or modal is on top; silent off TV. */
export function useRemoteEvents(listener: (event: RemoteEvent) => void): void {
  const root = useContext(FocusRootContext);
  const hear = useEffectEvent(listener);
  useEffect(() => remoteControl.subscribe(root, (event) => hear(event)), [root]);
}
