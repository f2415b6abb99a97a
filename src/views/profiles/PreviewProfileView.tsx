/** Shows the final configuration of a profile, read-only. */
import { useAtomValue } from 'jotai';
import { Suspense, useEffect, useState } from 'react';
import { onDemand } from '../../common/on-demand.ts';
import { safeRun } from '../../actions/safe-run.ts';
import { setupActionProvider } from '../../actions/setup-action.ts';
import { displayLabel, type Profile } from '../../models/profile.ts';

/**
 * The import() inside the callback keeps the editor out of this module's static imports, and the
 * Suspense boundary below covers the wait.
 */
const EditorPage = onDemand(async () => (await import('../editor/EditorPage.tsx')).EditorPage);

export function PreviewProfileView({ profile }: { profile: Profile }) {
  const action = useAtomValue(setupActionProvider);
  const [text, setText] = useState<string | null>(null);
  const { id } = profile;
  // Runs again when the action or the profile id changes. The cleanup clears isWanted, so a slow
  // result for an earlier id, or one that arrives after the view has closed, is dropped.
  useEffect(() => {
    let isWanted = true;
    const load = () => action.generateProfileConfig(id);
    // An undefined result becomes an empty string, so null keeps the single meaning "not loaded
    // yet".
    void safeRun(load).then((loaded) => isWanted && setText(loaded ?? ''));
    return () => void (isWanted = false);
  }, [action, id]);
  return (
    <Suspense>
      <EditorPage title={displayLabel(profile)} content={text} languages={['yaml']} />
    </Suspense>
  );
}
