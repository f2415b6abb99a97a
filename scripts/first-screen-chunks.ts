/** Bundles what the first screen needs into two files instead of dozens: `main` for every app, `panel` for a brand's. */

interface ModuleGraph {
  getModuleInfo(id: string): { importers: readonly string[] } | null;
}

const appEntry = /src[\\/]main\.tsx$/;
const panelEntries = /src[\\/]xboard[\\/](start\.ts|shell[\\/]XboardAppShell\.tsx)$/;
const panelFolders = /src[\\/](xboard|panelkit)[\\/]/;

/** Returns null for a module that is loaded on demand; the bundler splits those by itself. */
export function firstScreenChunk(id: string, graph: ModuleGraph): string | null {
  const importers = new Set([id]);
  for (const each of importers)
    for (const importer of graph.getModuleInfo(each)?.importers ?? []) importers.add(importer);
  const isReachedFrom = (entry: RegExp) => [...importers].some((importer) => entry.test(importer));

  if (isReachedFrom(appEntry)) return 'main';
  if (!isReachedFrom(panelEntries)) return null;
  // What the base app uses too must not make it load the panel module.
  return isPanelOnly(id, graph) ? 'panel' : 'main';
}

function isPanelOnly(id: string, graph: ModuleGraph): boolean {
  if (panelFolders.test(id)) return true;
  const importers = graph.getModuleInfo(id)?.importers ?? [];
  return importers.length > 0 && importers.every((importer) => isPanelOnly(importer, graph));
}
