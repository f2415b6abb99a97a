/** Which apps the list shows and in what order, which of them are picked, and what is saved. */
import {
  currentAccessList,
  filterAndSortPackages,
  type AccessControlProps,
  type Package,
} from '../../models/access-control.ts';

const namesOf = (packages: readonly Package[]) => packages.map(({ packageName }) => packageName);

/** The apps to choose from whose label or name holds the query. Those in `first` come before the others. */
export function shownPackages(
  packages: readonly Package[],
  props: AccessControlProps,
  { first, query }: { first: readonly string[]; query: string },
): Package[] {
  const wanted = query.toLowerCase();
  return filterAndSortPackages(packages, props, first).filter(({ label, packageName }) =>
    [label, packageName].some((text) => text.toLowerCase().includes(wanted)),
  );
}

/** Other picks for the current mode; those of the other mode stay. */
export const withPicks = (props: AccessControlProps, picks: Iterable<string>): AccessControlProps => ({
  ...props,
  [props.mode === 'acceptSelected' ? 'acceptList' : 'rejectList']: [...picks],
});

/** As it is saved: without picks that the list does not offer, and in a fixed order. */
export function normalizedProps(packages: readonly Package[], props: AccessControlProps): AccessControlProps {
  if (packages.length === 0) return props;
  const picks = new Set(currentAccessList(props));
  const offered = namesOf(filterAndSortPackages(packages, props, []));
  return withPicks(props, offered.filter((name) => picks.has(name)).toSorted());
}

/** Picks all of the names, or none of them when all are picked. */
export function togglePicks(props: AccessControlProps, names: readonly string[]): AccessControlProps {
  const picks = currentAccessList(props);
  const isAll = names.every((name) => picks.includes(name));
  return withPicks(
    props,
    isAll ? picks.filter((name) => !names.includes(name)) : new Set([...picks, ...names]),
  );
}

/** Lets the apps use the VPN, but for those that are better off without it. */
export const withoutVpn = (
  props: AccessControlProps,
  packages: readonly Package[],
  names: readonly string[],
): AccessControlProps => {
  const direct = new Set(names);
  const installed = [...new Set(namesOf(packages))];
  return {
    ...props,
    acceptList: installed.filter((name) => !direct.has(name)),
    rejectList: installed.filter((name) => direct.has(name)),
  };
};
