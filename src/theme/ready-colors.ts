export const defaultSeed = 0xffd8c0c3;
/** The panel's colour when a brand sets none. */
export const defaultBrandColor = 0xffd92e1a;

/**
 * Precomputed colours of the default themes, in the order of the roles in `color-roles.ts`. The first screen needs
 * them, and computing them is slow. The key is `seed variant isDark`.
 */
export const readyColors: ReadonlyMap<string, string> = new Map([
  [
    `${defaultSeed} content false`,
    '6c5a5c ffffff d8c0c3 5f4d50 665c5d eddfe0 6c6263 6b5b4e d7c2b2 5e4f43 ba1a1a ffffff ffdad6 93000a fef8f7 1d1b1b 4e4446 f9f2f2 f3ecec ede7e6 e7e1e1 323030 f6efef d9c1c4 807475 d1c3c4',
  ],
  [
    `${defaultSeed} content true`,
    'f5dcdf 3c2c2f d8c0c3 5f4d50 d1c3c4 504748 c2b5b6 f4decd d7c2b2 5e4f43 ffb4ab 690005 93000a ffdad6 151313 e7e1e1 d1c3c4 1d1b1b 211f1f 2c2929 373434 e7e1e1 323030 6c5a5c 9a8e8f 4e4446',
  ],
  [
    `${defaultBrandColor} fidelity false`,
    'b50e00 ffffff d92e1a fff6f5 a43c2c fc7e69 71170b 005ba1 0074cb f7f8ff ba1a1a ffffff ffdad6 93000a fff8f6 281714 5c403b fff0ee ffe9e5 ffe2dd fbdcd6 3f2c28 ffedea ffb4a7 916f69 e5bdb7',
  ],
  [
    `${defaultBrandColor} fidelity true`,
    'ffb4a7 670400 d92e1a fff6f5 ffb4a7 872719 ff9f8f a2c9ff 0074cb f7f8ff ffb4ab 690005 93000a ffdad6 1f0f0d fbdcd6 e5bdb7 281714 2c1b18 382522 43302d fbdcd6 3f2c28 bc1605 ac8882 5c403b',
  ],
]);
