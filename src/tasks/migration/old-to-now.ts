/** Converts the settings document of data version 0 into the current settings, rows and files. */
import { bridge } from '../../../bridge/client.ts';
import { fail, json, list, map, ReadError, record, text } from '../../../values/record.ts';
import { now } from '../../../values/time.ts';
import { commonPrint } from '../../common/app-log.ts';
import { snowflake } from '../../common/ids.ts';
import { ProfileRuleLink, Script } from '../../models/overwrite.ts';
import { Profile } from '../../models/profile.ts';
import { fromRuleText } from '../../models/rule-line.ts';
import type { Rule } from '../../models/rule.ts';
import { Config } from '../../models/settings.ts';
import { MigrationData } from '../../models/task-data.ts';

type Json = Readonly<Record<string, unknown>>;

export interface OldData {
  /**
   * At start-up this also holds the core's separately stored settings, under patchBraskConfig.
   */
  settings: Json;
  /** Profile and script files are read from the `source` folder and written to `target`. */
  source: string;
  /**
   * May be the same folder as the source: files are copied to names made from new IDs, and the old
   * ones stay for a repeated run.
   */
  target: string;
}

/** Old IDs are strings that double as file names, so path separators are rejected. */
const oldId = text.reading((id) =>
  typeof id === 'string' && !/[/\\]/.test(id) ? id : fail('the name of a file', id),
);
const OldScript = record('OldScript', { id: oldId, label: text, content: text });
const OldRule = record('OldRule', { id: oldId, value: text.or('') });
/**
 * List items stay unchecked here, so that one bad rule is skipped by itself later instead of
 * making the whole profile unreadable.
 */
const OldOverwrite = record('OldOverwrite', {
  type: json.or(null),
  standardOverwrite: record('OldStandardOverwrite', {
    addedRules: list(json).or([]),
    disabledRuleIds: list(json).or([]),
  }).or(null),
  scriptOverwrite: record('OldScriptOverwrite', { scriptId: json.or(null) }).or(null),
});

export const oldToNow = (old: OldData): Promise<MigrationData> => new Conversion(old).run();

/**
 * Holds the state of one conversion. Scripts and profiles are returned by their methods, whereas
 * rules and links pile up in fields, because they come from the global list and from within
 * profiles.
 */
class Conversion {
  /** Maps old IDs to new ones; shared by scripts, rules and profiles. */
  readonly #ids = new Map<unknown, bigint>();
  readonly #rules: Rule[] = [];
  readonly #links: ProfileRuleLink[] = [];

  constructor(private readonly old: OldData) {}

  /**
   * The order matters: profiles look up the new IDs of scripts and global rules, and
   * currentProfileId looks up that of a profile. Converted earlier, a profile with scriptId "s1"
   * would get null.
   */
  async run(): Promise<MigrationData> {
    const { settings } = this.old;
    const scripts = await each(oldScripts(settings), (entry) => this.#script(entry));
    await each(settings.rules, (entry) => this.#rule(entry, {}));
    const profiles = await each(settings.profiles, (entry) => this.#profile(entry));
    const configMap = await readable({
      ...newSettings(settings),
      currentProfileId: this.#known(settings.currentProfileId),
    });
    return MigrationData({ configMap, rules: this.#rules, scripts, profiles, links: this.#links });
  }

  /**
   * Returns the same new ID whenever an old one comes up again.
   */
  #newId(old: string): bigint {
    const id = this.#ids.get(old) ?? snowflake.nextId();
    this.#ids.set(old, id);
    return id;
  }

  /**
   * Creates no ID, so a reference to something never seen, or a value that is not a string,
   * becomes null.
   */
  #known(old: unknown): bigint | null {
    return this.#ids.get(old) ?? null;
  }

  async #script(entry: unknown): Promise<Script> {
    const { id: old, label, content } = OldScript.read(entry);
    const id = this.#newId(old);
    await bridge.call('file.write', `${this.old.target}/scripts/${id}.js`, content);
    return Script({ id, label, lastUpdateTime: now() });
  }

  /**
   * An empty place makes the rule global. The text is parsed before anything is pushed, so an
   * unreadable rule leaves neither row nor link.
   */
  #rule(entry: unknown, place: Partial<ProfileRuleLink>): void {
    const { id: old, value } = OldRule.read(entry);
    const rule = fromRuleText(value, this.#newId(old));
    this.#rules.push(rule);
    this.#links.push(ProfileRuleLink({ ...place, ruleId: rule.id }));
  }

  async #profile(entry: unknown): Promise<Profile> {
    const { id: old, overwrite, ...rest } = Object.fromEntries(map(json).read(entry));
    // Checked before use, because the name becomes part of the path copied below.
    const oldName = oldId.read(old);
    const { type, standardOverwrite, scriptOverwrite } = OldOverwrite.read(overwrite ?? {});
    const id = this.#newId(oldName);
    const scriptId = this.#known(scriptOverwrite?.scriptId);
    // Read before the added rules are converted, so that an unreadable profile leaves no rules or
    // links behind.
    const profile = Profile.read({ ...rest, id, scriptId, overwriteType: type });
    await each(standardOverwrite?.addedRules, (rule) => this.#rule(rule, { profileId: id, scene: 'added' }));
    for (const disabled of standardOverwrite?.disabledRuleIds ?? []) {
      const ruleId = this.#known(disabled);
      if (ruleId !== null) this.#links.push(ProfileRuleLink({ profileId: id, ruleId, scene: 'disabled' }));
    }
    const { source, target } = this.old;
    await bridge.call('file.copy', `${source}/profiles/${oldName}.yaml`, `${target}/profiles/${id}.yaml`);
    return profile;
  }
}

/** Converts each entry. Unreadable entries are skipped, or they would make every start-up fail. */
async function each<T>(entries: unknown, convert: (entry: unknown) => T | Promise<T>): Promise<T[]> {
  const results: T[] = [];
  for (const entry of Array.isArray(entries) ? entries : [])
    try {
      // Without await, the rejection of an async conversion would bypass the catch below.
      results.push(await convert(entry));
    } catch (error) {
      // Other errors, such as a failed file write, abort the migration while the old document is
      // still stored.
      if (!(error instanceof ReadError)) throw error;
      commonPrint.log(`An entry of the old settings is left out: ${String(error)}`, 'warning');
    }
  return results;
}

/** Drops unreadable settings groups, so that they fall back to their defaults. */
async function readable(settings: Json): Promise<Json> {
  const entries = await each(Object.entries(settings), (entry) => {
    const [key, value] = entry as [string, unknown];
    // Serves only as a check, one key at a time: hotKeyActions with the value 5 costs that key and
    // no other. The raw value is passed on.
    Config.read({ [key]: value });
    return [key, value] as const;
  });
  return Object.fromEntries(entries);
}

/**
 * Scripts may sit in either of two places; scriptProps counts only if the scripts list is missing
 * or empty.
 */
function oldScripts({ scripts, scriptProps }: Json): unknown {
  const isEmpty = !Array.isArray(scripts) || scripts.length === 0;
  return isEmpty ? (scriptProps as Json | null | undefined)?.scripts : scripts;
}

/** Renames the settings groups to their current keys. */
function newSettings(settings: Json): Json {
  const { accessControl, isAccessControl, dav, appSetting, proxiesStyle } = settings;
  const vpnProps = settings.vpnProps as Json | null | undefined;
  const { recoveryStrategy, ...appSettingProps } = (appSetting ?? {}) as Json;
  // A top-level accessControl wins and takes its switch from isAccessControl; otherwise the one
  // nested in vpnProps is used.
  const accessControlProps = accessControl
    ? { ...accessControl, enable: isAccessControl }
    : vpnProps?.accessControl;
  // The renamed groups come after the spread, so they replace values already stored under the
  // current keys.
  return {
    ...settings,
    ...(vpnProps && { vpnProps: { ...vpnProps, accessControlProps } }),
    davProps: dav,
    appSettingProps: { ...appSettingProps, restoreStrategy: recoveryStrategy },
    proxiesStyleProps: proxiesStyle,
  };
}
