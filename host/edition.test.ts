/*
 * Starts real hosts with valid, invalid and changing brand files, and checks what the page
 * receives and which starts are refused.
 */
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startHost, type HostOptions } from '../testing/start-host.ts';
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
  // The pattern allows a single line after the heading, so a stack trace would fail the test.
  await expect(startHost({ brand: { FLAVOR_ID: '../x' } })).rejects.toThrow(
    /did not start:\nFLAVOR_ID [^\n]+\n$/,
  );
});

test('a folder is kept for the panel whose key it was first started with', async () => {
  const brand = (byte: number) => ({ BOOTSTRAP_KEY: Buffer.alloc(32, byte).toString('base64') });
  // The first host has no key and only creates the folder. The next start claims it with key 1,
  // after which key 2 is refused, while another API_URL with key 1 is accepted. Each host is
  // killed before the next one starts, so the order of these calls matters.
  const first = await startHost({ brand: {} });
  const { folder } = first;
  onTestFinished(() => rm(folder, { recursive: true }));
  await first.kill();
  const start = async (options: HostOptions) => (await startHost({ folder, ...options })).kill();
  await start({ brand: brand(1) });
  await expect(start({ brand: brand(2) })).rejects.toThrow(/belongs to another panel.*\n.*FLAVOR_ID/);
  await start({ brand: { ...brand(1), API_URL: 'https://new.example' } });
  // It runs on this computer.
  await start({ brand: 'sample' });
});
