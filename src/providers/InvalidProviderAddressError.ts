/** A profile's address leads to no provider. The message tells people what is wrong with it. */
export class InvalidProviderAddressError extends Error {
  readonly code = 'invalidAddress';
}
