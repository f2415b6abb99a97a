import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startHost } from '../testing/start-host.ts';
import { chooseEdition } from './edition.ts';

test("with a brand file the page gets that file's values, and no sample runs", async () => {
  const brand = { BRAND_NAME: '云 端', BRAND_COLOR: '#1565c0' };
  const host = await startHost({ brand });
  onTestFinished(() => host.stop());
  expect(host.facts.brand).toEqual(brand);
  expect(host.output()).not.toMatch(/sample/i);
  expect(existsSync(join(host.folder, 'sample'))).toBe(false);
});

test('an invalid brand file aborts startup with a one-line message', async () => {
  expect(() => chooseEdition({ base: false, brand: 'missing.env' })).toThrow(
    'The brand file missing.env cannot be read (ENOENT).',
  );
  await expect(startHost({ brand: { FLAVOR_ID: '../x' } })).rejects.toThrow(
    /did not start:\nFLAVOR_ID [^\n]+\n$/,
  );
});
