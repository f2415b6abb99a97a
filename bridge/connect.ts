/** Imported first by the page, so that it connects while the rest of the app is still being loaded. */
import { host } from './client.ts';

host.connect();
