import type { ShouldContinue } from '../../core/timing/createShouldContinue';

/** Everyone recognises a guide load that is no longer wanted by this name, whatever the message says. */
const NAME = 'XmltvImportCancelledError';

export class XmltvImportCancelledError extends Error {
  constructor(message = 'XMLTV import cancelled') {
    super(message);
    this.name = NAME;
  }
}

/** True for the cancellations of every step, whatever their class. */
export function isXmltvImportCancelledError(error: unknown): boolean {
  return error instanceof Error && error.name === NAME;
}

/** The check between the steps of a write: it throws once the work is no longer wanted. */
export function cancellationCheck(shouldContinue: ShouldContinue | undefined, message?: string): () => void {
  return () => {
    if (shouldContinue?.() === false) throw new XmltvImportCancelledError(message);
  };
}
