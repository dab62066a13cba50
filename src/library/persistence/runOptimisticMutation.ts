export interface OptimisticMutation<Value, Token> {
  readCurrent: () => Value;
  /** The current value itself means that nothing changes. */
  computeNext: (current: Value) => Value;
  /** Registers the change with the owner, which ends the currency of earlier ones. */
  beginMutation: (next: Value) => Token;
  publish: (value: Value, token: Token) => void;
  persist: (value: Value) => Promise<void>;
  /** Whether this change may still take back what it published. */
  isCurrent: (token: Token) => boolean;
  readRollback?: (token: Token) => Value | undefined;
  onPersisted?: (value: Value, token: Token) => void;
}

/** Shows a change at once and writes it afterwards; a failed write takes it back, unless it was overtaken. */
export async function runOptimisticMutation<Value, Token>({
  readCurrent,
  computeNext,
  beginMutation,
  publish,
  persist,
  isCurrent,
  readRollback,
  onPersisted,
}: OptimisticMutation<Value, Token>): Promise<void> {
  const current = readCurrent();
  const next = computeNext(current);
  if (next === current) return;
  const token = beginMutation(next);
  publish(next, token);
  try {
    await persist(next);
  } catch (error) {
    if (isCurrent(token)) publish(readRollback?.(token) ?? current, token);
    throw error;
  }
  onPersisted?.(next, token);
}
