import { type ComponentType, useEffect, useState } from 'react';
import { clock } from '../native/clock';
import { LongWait } from './waiting/LongWait';

const LONGEST_WAIT_MS = 2_000;

interface Source<Props extends object> {
  loaded: ComponentType<Props> | null;
  load(): Promise<ComponentType<Props>>;
}

const waiting = new Set<() => Promise<unknown>>();

/**
 * A component in a file of its own, which the first screen does not wait for. It draws nothing until the file is
 * there; when that fails, the error boundary around it can try again.
 */
export function lazyComponent<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  const source: Source<Props> = {
    loaded: null,
    async load() {
      waiting.delete(source.load);
      source.loaded ??= await load();
      return source.loaded;
    },
  };
  waiting.add(source.load);
  return (props) => <FromSource props={props} source={source} />;
}

function FromSource<Props extends object>({ source, props }: { source: Source<Props>; props: Props }) {
  const [Component, setComponent] = useState(() => source.loaded);
  const [failure, setFailure] = useState<{ error: unknown } | null>(null);
  useEffect(() => {
    if (Component) return;
    source.load().then(
      (loaded) => setComponent(() => loaded),
      (error) => setFailure({ error }),
    );
  }, [Component, source]);
  if (failure) throw failure.error;
  return Component ? <Component {...props} /> : <LongWait />;
}

/** Loads what is still missing, one file at a time while nothing else happens, so that no key press waits for it. */
export function loadComponentsWhenIdle(): void {
  const [next] = waiting;
  if (next)
    clock.whenIdle(() => next().then(loadComponentsWhenIdle, loadComponentsWhenIdle), LONGEST_WAIT_MS);
}
