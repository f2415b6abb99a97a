/** A proxy group, from a profile's configuration or made by the user. */
import { anyBool, anyInt, anyList, anyText } from '../../values/profile-fields.ts';
import { int64, kebab, record, text, type Kind, type Of } from '../../values/record.ts';
import { snowflake } from '../common/ids.ts';
import { GroupType } from './proxies.ts';

/** The core ignores what it cannot use in such a field. */
const optional = <T>(kind: Kind<T>) => kind.or(null).lenient(null);

/** All fields except `profileId`, `id` and `order` are defined by the core. */
export const ProxyGroup = record(
  'ProxyGroup',
  {
    profileId: int64.or(null).as('profileId'),
    id: int64.orNew(() => snowflake.nextId()),
    name: anyText,
    type: GroupType,
    proxies: anyList(anyText).or(null),
    /** Names of proxy providers. */
    use: anyList(anyText).or(null),
    interval: optional(anyInt),
    lazy: optional(anyBool),
    disableUDP: optional(anyBool).as('disable-udp'),
    url: optional(anyText),
    timeout: optional(anyInt),
    maxFailedTimes: optional(anyInt),
    filter: optional(anyText),
    excludeFilter: optional(anyText),
    excludeType: optional(anyText),
    /** Such as "200/302" or "200-299". */
    expectedStatus: optional(anyText),
    includeAll: optional(anyBool),
    includeAllProxies: optional(anyBool),
    includeAllProviders: optional(anyBool),
    hidden: optional(anyBool),
    icon: optional(anyText),
    order: text.or(null),
  },
  kebab,
);
export type ProxyGroup = Of<typeof ProxyGroup>;
