import { colors } from '../../core/theme/colors';

/** Lets a channel's logo stand without a plate behind it. */
export const senderLogoStyle = { backgroundColor: colors.transparent };
