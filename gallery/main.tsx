/** The page that shows every widget in its states. It works without a host: open it with `npm run gallery`. */
import { createRoot } from 'react-dom/client';
import { Gallery } from './Gallery.tsx';

createRoot(document.getElementById('root')!).render(<Gallery />);
