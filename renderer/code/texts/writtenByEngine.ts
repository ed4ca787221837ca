/** What an engine itself keeps in the file of its project. */
const OWN_SETTINGS = /^(config_version|_global_script_class|\[application\]config\/features)/;

/** As lines in one order, without comments: an engine writes no others back. */
function settingsOf(text: string): string {
  let section = '';
  const settings: string[] = [];
  for (const line of text.split('\n').map((line) => line.trim())) {
    if (line === '' || line.startsWith(';')) continue;
    if (/^\[[\w/]+\]$/.test(line)) {
      section = line;
      settings.push('');
    } else if (/^("[^"]+"|[^\s"=]+)\s*=/.test(line)) settings.push(section + line.replace(/\s*=\s*/, '='));
    // A long value goes on.
    else settings.push(`${settings.pop() ?? ''} ${line}`);
  }
  return settings
    .filter((setting) => setting !== '' && !OWN_SETTINGS.test(setting))
    .sort()
    .join('\n');
}

/**
 * Whether only an engine has written the file since. It does so when it starts, also as a language server, and changes no
 * setting of people.
 */
export const isWrittenByEngine = (name: string, before: string, now: string): boolean =>
  name === 'project.godot' && settingsOf(before) === settingsOf(now);
