/** Films are rarely as long as they say: in the last seconds there may be nothing to show. */
export const END_TOLERANCE_SECONDS = 2;
