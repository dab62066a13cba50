import { useContext, useEffect, useInsertionEffect, useRef } from 'react';
import type { RemoteEvent } from './RemoteControl';
import { FocusRootContext, remoteControl } from './remote';

/** Hears every event of the remote while its route or modal is on top; silent off TV. */
export function useRemoteEvents(listener: (event: RemoteEvent) => void): void {
  const root = useContext(FocusRootContext);
  const newest = useRef(listener);
  useInsertionEffect(() => {
    newest.current = listener;
  });
  useEffect(() => remoteControl.subscribe(root, (event) => newest.current(event)), [root]);
}
