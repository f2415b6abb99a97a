/** Access control logic: filtering and sorting the app list, selecting apps, and normalizing for saving. */
import {
  currentAccessList,
  filterAndSortPackages,
  type AccessControlProps,
  type Package,
} from '../../models/access-control.ts';

const namesOf = (packages: readonly Package[]) => packages.map(({ packageName }) => packageName);

/** Returns the selectable apps whose label or package name contains the query, with those in `first` on top. */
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

/** Replaces the selection of the current mode, leaving that of the other mode unchanged. */
export const withPicks = (props: AccessControlProps, picks: Iterable<string>): AccessControlProps => ({
  ...props,
  [props.mode === 'acceptSelected' ? 'acceptList' : 'rejectList']: [...picks],
});

/** Returns the form that is saved: the selection is sorted, and apps that are not listed are dropped. */
export function normalizedProps(packages: readonly Package[], props: AccessControlProps): AccessControlProps {
  if (packages.length === 0) return props;
  const picks = new Set(currentAccessList(props));
  const offered = namesOf(filterAndSortPackages(packages, props, []));
  return withPicks(props, offered.filter((name) => picks.has(name)).toSorted());
}

/** Selects all of `names`, or deselects them if all are already selected. */
export function togglePicks(props: AccessControlProps, names: readonly string[]): AccessControlProps {
  const picks = currentAccessList(props);
  const isAll = names.every((name) => picks.includes(name));
  return withPicks(
    props,
    isAll ? picks.filter((name) => !names.includes(name)) : new Set([...picks, ...names]),
  );
}

/** Makes all apps use the VPN except those in `names`, in both modes. */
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
