/** Removes a listener or cancels; calling it again does nothing. */
export type Off = () => void;
