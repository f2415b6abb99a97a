/** Rounds, because 19.99 * 100 is 1998.9999999999998. */
export const toCents = (yuan: number): number => Math.round(yuan * 100);
