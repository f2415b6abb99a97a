/** Keeps the provider's data in one JSON file. Objects that refer to each other are stored by e-mail address. */
import { readFile } from 'node:fs/promises';
import { serialized, nullIfMissing, replaceFile } from '../host/disk.ts';
import { StartError } from '../host/start-error.ts';
import { newPanelData, type PanelData } from './data.ts';

/**
 * The maps become arrays because `JSON.stringify` would write a Map as `{}`. An order's plan is
 * stored in full, so after a restart it is a copy and has to be compared by id.
 */
const toStored = (data: PanelData) => ({
  ...data,
  sessions: [...data.sessions].map(([token, { email }]) => ({ token, email })),
  codesSent: [...data.codesSent],
  orders: data.orders.map((order) => ({ ...order, account: order.account.email })),
  withdrawals: data.withdrawals.map((each) => ({ ...each, account: each.account.email })),
});

function fromStored(stored: ReturnType<typeof toStored>): PanelData {
  // Returns the very object in `accounts`: orders are matched to accounts with `===`, and a refund
  // to a copy would be lost.
  const accountOf = (address: string) => {
    const account = stored.accounts.find(({ email }) => email === address);
    if (!account) throw new Error(`there is no account ${address}`);
    return account;
  };
  return {
    ...stored,
    sessions: new Map(stored.sessions.map(({ token, email }) => [token, accountOf(email)])),
    codesSent: new Map(stored.codesSent),
    orders: stored.orders.map((order) => ({ ...order, account: accountOf(order.account) })),
    withdrawals: stored.withdrawals.map((each) => ({ ...each, account: accountOf(each.account) })),
  };
}

/** Reads the file, or creates it with new data and a new key. `save` writes only when the data has changed. */
export async function openDataFile(
  path: string,
): Promise<{ data: PanelData; save(this: void): Promise<void> }> {
  // The text last known to be on disk. It is null for a missing file, so the first save then
  // writes.
  let written = await nullIfMissing(readFile(path, 'utf8'));
  const data = written === null ? newPanelData() : parse(path, written);
  const save = () =>
    serialized(path, async () => {
      // Built inside the callback, so it holds the data as it is when the write runs, not when
      // `save` was called.
      const text = JSON.stringify(toStored(data), null, 2);
      if (text === written) return;
      await replaceFile(path, text, 0o600);
      // Set only after the file was replaced, so a failed write is tried again by the next save.
      written = text;
    });
  // Puts a new key on disk before anybody can use it.
  await save();
  return { data, save };
}

function parse(path: string, text: string): PanelData {
  try {
    return fromStored(JSON.parse(text) as ReturnType<typeof toStored>);
  } catch (cause) {
    // Broken JSON and an order of an unknown account both end here, before anything is saved, so
    // the file stays as it was.
    throw new StartError(`${path} is corrupt. Repair it, or delete it to start the sample afresh.`, {
      cause,
    });
  }
}
