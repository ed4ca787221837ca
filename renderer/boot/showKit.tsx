// Every piece of the kit in every state, for looking at while building: `/kit` of the development server.
import { createRoot } from 'react-dom/client';
import { KitPage } from '../ui/KitPage';

const root = document.getElementById('root');
if (root) createRoot(root).render(<KitPage />);
