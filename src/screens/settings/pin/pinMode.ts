export type PinMode = 'setup' | 'unlock' | 'manage';

/** What the screen is for, by what is stored and by whether adult content shows. */
export function pinModeOf(pin: string | null, isAdultUnlocked: boolean): PinMode {
  if (!pin) return 'setup';
  return isAdultUnlocked ? 'manage' : 'unlock';
}

export const PIN_TEXTS = {
  setup: {
    title: 'pin.title.setup',
    subtitle: 'pin.subtitle.setup',
    first: 'pin.new',
    second: 'pin.confirm',
    submit: 'save',
    submitSpoken: 'pin.a11y.savePin',
  },
  unlock: {
    title: 'pin.title.unlockAdult',
    subtitle: 'pin.subtitle.unlockAdult',
    first: 'pin.code',
    second: null,
    submit: 'unlock',
    submitSpoken: 'pin.a11y.unlockAdult',
  },
  manage: {
    title: 'pin.title.manage',
    subtitle: 'pin.subtitle.manage',
    first: 'pin.current',
    second: 'pin.newOptional',
    submit: 'save',
    submitSpoken: 'pin.a11y.savePin',
  },
} as const;
