import './schemasWithoutEval';
import '../ui/theme.css';
import '../projects/projects.css';
import '../shell/shell.css';
import { startRenderer } from './startRenderer';

if (import.meta.env.DEV && window.location.pathname === '/kit') void import('./showKit');
else void startRenderer();
