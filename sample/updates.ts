/** The update feed and the package that it offers. */
import { createHash } from 'node:crypto';
import { Reply, type Routes } from './route.ts';

const packagePath = '/downloads/app.apk';

const packageBytes = () => Buffer.alloc(2_000_000, 'A sample package that installs nothing.\n');
/** Computed for the first request. */
let sha256 = '';

export const updateRoutes: Routes = {
  'GET /api/v1/guest/app/version': ({ data, url }) =>
    data.version && {
      downloads: [{ url: url + packagePath, region: 'cn' }],
      sha256: (sha256 ||= createHash('sha256').update(packageBytes()).digest('hex')),
      ...data.version,
    },
  [`GET ${packagePath}`]: () => new Reply(packageBytes(), 200, 'application/vnd.android.package-archive'),
};
