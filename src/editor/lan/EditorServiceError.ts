const STATUS = { invalid: 400, conflict: 409, unavailable: 503 } as const;

export type EditorErrorCode = keyof typeof STATUS;

export class EditorServiceError extends Error {
  readonly status: number;

  constructor(readonly code: EditorErrorCode) {
    super(code);
    this.status = STATUS[code];
  }
}

export function refuse(code: EditorErrorCode): never {
  throw new EditorServiceError(code);
}

/** What a browser sends that breaks a rule. */
export function demand(isValid: boolean): asserts isValid {
  if (!isValid) refuse('invalid');
}

/** What the library gives that breaks one: nothing of it leaves the television. */
export function expectSound(isSound: boolean): asserts isSound {
  if (!isSound) refuse('unavailable');
}
