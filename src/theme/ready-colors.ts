export const defaultSeed = 0xffd8c0c3;

/**
 * The colours of the default theme, in the order of the roles in `color-roles.ts`: the first screen waits for them, and
 * computing them takes long. The key says from what they were computed.
 */
export const readyColors: ReadonlyMap<string, string> = new Map([
  [
    `${defaultSeed} content false`,
    '6c5a5c ffffff d8c0c3 5f4d50 665c5d ffffff eddfe0 6c6263 6b5b4e ffffff d7c2b2 5e4f43 ba1a1a ffffff ffdad6 93000a fef8f7 1d1b1b 4e4446 dfd9d8 fef8f7 ffffff f9f2f2 f3ecec ede7e6 e7e1e1 323030 f6efef d9c1c4 807475 d1c3c4',
  ],
  [
    `${defaultSeed} content true`,
    'f5dcdf 3c2c2f d8c0c3 5f4d50 d1c3c4 362e2f 504748 c2b5b6 f4decd 3b2e23 d7c2b2 5e4f43 ffb4ab 690005 93000a ffdad6 151313 e7e1e1 d1c3c4 151313 3b3839 0f0e0e 1d1b1b 211f1f 2c2929 373434 e7e1e1 323030 6c5a5c 9a8e8f 4e4446',
  ],
]);
