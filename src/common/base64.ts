/** Standard, padded base64. It does not spread the bytes, because a large file would overflow the stack. */
export const base64Text = (bytes: Uint8Array): string =>
  btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
