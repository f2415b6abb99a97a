/** Which app the host serves: a brand's, the sample provider's, or the base app. */
import { join } from 'node:path';
import type { BrandValues } from '../bridge/contract.ts';
import { startPlainSubscription } from '../sample/plain-subscription.ts';
import { startProvider } from '../sample/provider.ts';
import { readBrandFile } from './brand-file.ts';
import { claimFolder } from './claim-folder.ts';
import type { Route } from './server.ts';
import { StartError } from './start-error.ts';

export interface Edition {
  /** Name of the default data folder. Each edition has its own, so that accounts and profiles never mix. */
  folderName: string;
  /** `firstPort` is where its own servers should listen; 0 for any. */
  start(folder: string, firstPort: number): Promise<RunningEdition>;
}

interface RunningEdition {
  brand: BrandValues | null;
  routes?: Record<string, Route>;
  /** Printed at startup. */
  greeting?: string;
  stop?(): void;
}

export function chooseEdition({ base, brand }: { base: boolean; brand?: string }): Edition {
  if (base && brand !== undefined) throw new StartError('Use either --base or --brand, not both.');
  if (base) return baseEdition;
  return brand === undefined ? sampleEdition : brandEdition(brand);
}

const baseEdition: Edition = {
  folderName: 'lumvane',
  async start(_folder, firstPort) {
    const sample = await startPlainSubscription(firstPort);
    return { brand: null, greeting: `Sample subscription: ${sample.url}`, stop: () => sample.stop() };
  },
};

const sampleEdition: Edition = {
  folderName: 'lumvane-sample',
  async start(folder, firstPort) {
    const provider = await startProvider(join(folder, 'sample'), firstPort);
    const fallbackPath = `/flavors/${provider.brand.FLAVOR_ID}/assets/fallback.bin`;
    const sendFallback: Route = (_request, response) => void response.end(provider.fallbackDocument);
    return { ...provider, routes: { [fallbackPath]: sendFallback } };
  },
};

function brandEdition(path: string): Edition {
  const { brand, warnings } = readBrandFile(path);
  return {
    folderName: `lumvane-${brand.FLAVOR_ID || 'brand_a'}`,
    async start(folder) {
      await claimFolder(folder, brand.BOOTSTRAP_KEY);
      return { brand, greeting: warnings.join('\n') };
    },
  };
}
