/** The device names why it cannot do something in the `code` of its error. */
export function reasonOf(error: unknown): string {
  const { code } = Object(error) as { code?: unknown };
  return String(code ?? 'prepare_failed');
}
