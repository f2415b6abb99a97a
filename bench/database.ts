/** The data access to the profile database, against the same work without it. */
import { Statement } from '../bridge/contract.ts';
import { bridge } from '../bridge/client.ts';
import { connectHost } from '../e2e/start-host.ts';
import { setProfileCustomData } from '../src/database/bulk-writes.ts';
import { profilesDao } from '../src/database/profiles-dao.ts';
import { rulesDao } from '../src/database/rules-dao.ts';
import { newProfile } from '../src/models/profile.ts';
import { Rule } from '../src/models/rule.ts';
import { compare, type Figure } from './figure.ts';
import { snowflake } from '../src/common/ids.ts';
import { DatabaseSync } from '@photostructure/sqlite';

export async function databaseFigures(): Promise<Figure[]> {
  const host = await connectHost();
  const profile = newProfile();
  await profilesDao.put(profile);
  const rules = Array.from({ length: 20000 }, (_, i) =>
    Rule({
      id: snowflake.nextId(),
      ruleAction: 'DOMAIN_SUFFIX',
      content: `host${i}.example.org`,
      ruleTarget: 'Proxy',
    }),
  );
  await setProfileCustomData(profile.id, [], rules);
  const r = await compare(9, {
    write: () => setProfileCustomData(profile.id, [], rules),
    fresh: async () => {
      await setProfileCustomData(profile.id, [], []);
    },
    read: () => rulesDao.customRules(profile.id),
  });
  console.log(r);
  await host.stop();
  return [];
}
