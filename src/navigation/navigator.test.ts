/*
 * Tests the stack's rules without rendering. Nothing calls `remove` here, so closed routes stay in
 * the list and only `isOpen` tells them apart. Nested navigators are linked by hand in both
 * directions: the constructor names the parent, and adding to `navigators` lets the parent's
 * `back` reach the child.
 */
import { expect, test, vi } from 'vitest';
import { Navigator, type Surface } from './navigator.ts';

const open = (navigator: Navigator, surface: Surface = 'page') => {
  const result = navigator.push<string>({ surface, content: null });
  // `push` adds the route synchronously, so it is already the last one.
  return { result, route: navigator.routes.get().at(-1)! };
};

test('back closes the innermost layer, one at a time', async () => {
  const root = new Navigator();
  const page = open(root);
  const sheet = open(root, 'bottomSheet');
  const inner = new Navigator({ navigator: root, layer: sheet.route });
  sheet.route.navigators.add(inner);
  const inSheet = open(inner);

  expect(root.back()).toBe(true);
  expect([inSheet.route.isOpen, sheet.route.isOpen]).toEqual([false, true]);
  // The inner navigator now has nothing open and returns false, so the sheet itself closes.
  expect(root.back()).toBe(true);
  expect([sheet.route.isOpen, page.route.isOpen]).toEqual([false, true]);
  page.route.close('value');
  expect(await page.result).toBe('value');
  expect(await sheet.result).toBeUndefined();
  expect(root.back()).toBe(false);
});

test('a guard keeps the page open, and a second back is ignored while the guard is pending', async () => {
  const root = new Navigator();
  const below = open(root);
  const { route } = open(root);
  let resolveGuard: (mayClose: boolean) => void = () => {};
  const guard = vi.fn(() => new Promise<boolean>((resolve) => (resolveGuard = resolve)));
  route.guards.add(guard);

  root.back();
  root.back();
  expect(guard).toHaveBeenCalledTimes(1);
  resolveGuard(false);
  // The pending state is cleared shortly after the guard's answer, so `back` is repeated until it
  // asks again.
  await vi.waitFor(() => {
    root.back();
    expect(guard).toHaveBeenCalledTimes(2);
  });
  expect(route.isOpen).toBe(true);
  resolveGuard(true);
  await vi.waitFor(() => expect(route.isOpen).toBe(false));
  expect(below.route.isOpen).toBe(true);
});

test("a guard on a sheet's first page decides whether the sheet closes", async () => {
  const root = new Navigator();
  const sheet = open(root, 'sideSheet');
  const inner = new Navigator({ navigator: root, layer: sheet.route });
  sheet.route.navigators.add(inner);
  let mayClose = false;
  // When this guard agrees, the inner home view cannot close itself and passes the step on to the
  // sheet around it.
  inner.home.guards.add(() => mayClose);

  root.back();
  await Promise.resolve();
  expect(sheet.route.isOpen).toBe(true);
  mayClose = true;
  await vi.waitFor(() => {
    root.back();
    expect(sheet.route.isOpen).toBe(false);
  });
});
