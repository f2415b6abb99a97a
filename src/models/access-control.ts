/** Which installed apps may use the VPN. */
import { bool, choice, int, list, record, text, type Of } from '../../values/record.ts';

export const AccessControlMode = choice('AccessControlMode', ['acceptSelected', 'rejectSelected']);
export type AccessControlMode = Of<typeof AccessControlMode>;
export const AccessSortType = choice('AccessSortType', ['none', 'name', 'time']);
export type AccessSortType = Of<typeof AccessSortType>;

export const AccessControlProps = record('AccessControlProps', {
  enable: bool.or(false),
  mode: AccessControlMode.or('rejectSelected'),
  acceptList: list(text).or([]),
  rejectList: list(text).or([]),
  sort: AccessSortType.or('none'),
  isFilterSystemApp: bool.or(true),
  isFilterNonInternetApp: bool.or(true),
});
export type AccessControlProps = Of<typeof AccessControlProps>;

/** The package names for the current mode. Each mode has its own list. */
export const currentAccessList = (props: AccessControlProps): readonly string[] =>
  props.mode === 'acceptSelected' ? props.acceptList : props.rejectList;

/** An installed app. */
export const Package = record('Package', {
  packageName: text,
  label: text,
  system: bool,
  internet: bool,
  lastUpdateTime: int,
});
export type Package = Of<typeof Package>;

/** The apps that pass the filters, sorted with the selected ones first. */
export function filterAndSortPackages(
  packages: readonly Package[],
  { isFilterSystemApp, isFilterNonInternetApp, sort }: AccessControlProps,
  picked: Iterable<string>,
): Package[] {
  const first = new Set(picked);
  const rank = ({ packageName }: Package) => (first.has(packageName) ? 0 : 1);
  return packages
    .filter((each) => !(isFilterSystemApp && each.system) && !(isFilterNonInternetApp && !each.internet))
    .toSorted((a, b) => rank(a) - rank(b) || comparePackages[sort](a, b));
}

const comparePackages: Record<AccessSortType, (a: Package, b: Package) => number> = {
  none: () => 0,
  name: (a, b) => (a.label < b.label ? -1 : a.label > b.label ? 1 : 0),
  time: (a, b) => b.lastUpdateTime - a.lastUpdateTime,
};
