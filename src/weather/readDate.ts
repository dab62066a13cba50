const HTTP_DATE = /^(Mon|Tues?|Wed(nes)?|Thu(rs)?|Fri|Sat(ur)?|Sun)(day)?, .+ GMT$/;
const ISO_DATE = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)$/;

/** `Date.parse` alone would take a plain number for a year. */
const readDate = (form: RegExp, text: unknown): number | null => {
  const time = typeof text === 'string' && form.test(text) ? Date.parse(text) : Number.NaN;
  return Number.isNaN(time) ? null : time;
};

/** The date of a header in milliseconds since the epoch. */
export const readHttpDate = (text: unknown) => readDate(HTTP_DATE, text);
export const readIsoDate = (text: unknown) => readDate(ISO_DATE, text);
