/** Runs what it is given one after the other, in the order of the calls; a failure holds up nothing. */
export function inCallOrder(): <T>(work: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const done = last.then(work, work);
    last = done;
    return done;
  };
}
