/** An answer, or the text that says why there is none. */
export type Result<T> = { ok: true; value: T } | { ok: false; message: string };

export const success = <T>(value: T): Result<T> => ({ ok: true, value });
export const failure = (message: string): Result<never> => ({ ok: false, message });
