/** Copies of what others have must not take the room on the disk that settings and lists need. */
export const KEPT_FREE = 128 * 1024 * 1024;
