/** The tutorials' images. */
import { diagram, diagramPath } from './content.ts';
import { Reply, type Routes } from './route.ts';

/**
 * An `img` element shows an SVG only when it arrives with this type.
 */
export const imageRoutes: Routes = {
  [`GET ${diagramPath}`]: () => new Reply(diagram, 200, 'image/svg+xml'),
};
