/**
 * What went wrong and where in our code. Addresses stay out of it: those of providers hold logins.
 * @param {unknown} error
 */
export function describeError(error) {
  const { stack = String(error) } = /** @type {Partial<Error>} */ (error ?? {});
  return stack
    .split('\n')
    .map((line) => (/^ {4}at /.test(line) ? line : line.replace(/\S*\/\S*/g, '…')))
    .join('\n');
}
