/*
 * Checks the warnings for a brand file: one for each kind of mistake and none for a complete file.
 * `readBrandFile` takes a path, so every content is first written to a temporary folder of its
 * own.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { readBrandFile } from './brand-file.ts';

/**
 * A well-formed key. Most cases start with it, since a missing key would add a second warning.
 */
const key = `BOOTSTRAP_KEY=${Buffer.alloc(32, 1).toString('base64')}`;

async function warningsFor(content: string): Promise<string[]> {
  const folder = await mkdtemp(join(tmpdir(), 'lumvane-'));
  // Registered before the file is written, so the folder also goes if a later step fails.
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'brand.env');
  await writeFile(path, content);
  // Without the path in front, the patterns can be anchored with ^.
  return readBrandFile(path).warnings.map((line) => line.replace(`${path}: `, ''));
}

test.each([
  ['', /^BOOTSTRAP_KEY must be 32 bytes/],
  ['BOOTSTRAP_KEY=c2hvcnQ=', /^BOOTSTRAP_KEY must be 32 bytes/],
  [`${key}\nSUBSCRIPTION_KEY=c2hvcnQ=`, /^SUBSCRIPTION_KEY must be 32 bytes/],
  [`${key}\nBRAND_COLOUR=D92E1A`, /^there is no setting "BRAND_COLOUR"/],
  [`${key}\nBRAND_COLOR=red`, /^BRAND_COLOR must be RRGGBB/],
  // Without quotes the value is a comment.
  [`${key}\nBRAND_COLOR=#D92E1A`, /^BRAND_COLOR must be RRGGBB/],
  [`${key}\nAPI_URL=panel.example`, /^API_URL must be a URL that begins with/],
  [`${key}\nBOOTSTRAP_URLS=https://a.example, b.example`, /^BOOTSTRAP_URLS must be URLs that begin with/],
  [`${key}\nSHELL_ENABLED=yes`, /^SHELL_ENABLED must be true or false/],
])('%j gives one warning', async (content, warning) => {
  expect(await warningsFor(content)).toEqual([expect.stringMatching(warning)]);
});

test('the example file lacks only a key; a complete one gives no warning', async () => {
  // The path is relative to the working directory. These warnings keep their path, so the pattern
  // has no ^.
  expect(readBrandFile('brand.env.example').warnings).toEqual([
    expect.stringMatching(/BOOTSTRAP_KEY must be 32 bytes/),
  ]);
  // The comma at the end leaves an empty last entry, which is accepted.
  const urls = 'BOOTSTRAP_URLS=https://a.example/b.json, http://127.0.0.1:8000/b.json,';
  expect(await warningsFor(`${key}\nBRAND_COLOR="#1565c0"\n${urls}`)).toEqual([]);
});
