/** The override scripts and their changes. */
import type { Script } from '../../models/overwrite.ts';
import { scriptsDao } from '../../database/scripts-dao.ts';
import { asStored } from '../../database/rows.ts';
import { scriptsTable } from '../../database/tables.ts';
import { replaceOrInsert, storedList, writeThrough } from './stored-list.ts';

export const scriptsProvider = storedList(() => scriptsDao.all());

export const Scripts = {
  putScript: writeThrough(scriptsProvider, (scripts, script: Script) => {
    const stored = asStored(scriptsTable, script);
    return { items: replaceOrInsert(scripts, stored), write: () => scriptsDao.put(stored) };
  }),

  deleteScript: writeThrough(scriptsProvider, (scripts, id: bigint) => ({
    items: scripts.filter((script) => script.id !== id),
    write: () => scriptsDao.delete(id),
  })),
};
