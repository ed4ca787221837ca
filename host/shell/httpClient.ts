// undici is slow to load: whoever needs it imports this part on first use. Forms must come from the library that sends
// them.
export { Agent, FormData, fetch } from 'undici';
