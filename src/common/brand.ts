import { host } from '../../bridge/client.ts';

/** Whether a brand's shell is the home screen, in place of the base home page. */
export const isShellEnabled = () => host.facts.brand?.SHELL_ENABLED === 'true';
