import { useEffect, useState } from 'react';
import { useRemoteEvents } from '../../ui/ui';
import { TVListFastScroll, type TVListFastScrollOptions } from './TVListFastScroll';
import { useTvFocusDiagnosticInput } from './tvFocusDiagnostics';

/** Lets the remote jump through a list: `onTargetIndex` scrolls it and asks for focus. */
export function useTVListFastScroll(options: TVListFastScrollOptions): void {
  const [fastScroll] = useState(() => new TVListFastScroll());
  const isOn = options.enabled && options.itemCount > 0;
  useEffect(() => {
    if (!isOn) fastScroll.reset();
  }, [fastScroll, isOn]);
  useTvFocusDiagnosticInput(isOn);
  useRemoteEvents((event) => {
    if (isOn) fastScroll.handle(event, options);
  });
}
