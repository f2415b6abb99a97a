/** Prints a line that may contain data from outside, without the control characters that act on a terminal. */
export const print = (line: string): void => console.log(line.replace(/\p{Cc}+/gu, ' '));
