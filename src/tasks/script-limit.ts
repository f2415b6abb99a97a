/** How long a user's script may run, in milliseconds. */
export const scriptTimeLimit = 10_000;

export const scriptTimeout = (limit: number) =>
  new Error(`The script was still running after ${limit / 1000} seconds`);
