/*
 * Loads the theme's styles and writes the application's name into the root element.
 */
import '../ui/theme.css';
document.getElementById('root')!.textContent = 'Quorvel';
