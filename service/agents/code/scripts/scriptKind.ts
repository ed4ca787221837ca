import type { Language } from '../../../language';

export type Engine = 'gdscript' | 'godotSharp' | 'unity' | 'lua';

/** Something that the code agent can write in the language of every engine. */
export interface ScriptKind {
  /** Of its class, where the request gives it no other. */
  name: string;
  /** How requests speak of it. */
  signs: RegExp;
  /** With its article, in a list of what the agent can write. */
  called: Record<Language, string>;
  /** What the script does. `{path}` is its file. */
  wrote: Record<Language, string>;
  /** In pixels a second, where the request names none. */
  speed?: number;
  /** `{Name}` is the class, `{left}` and the like are the project's input actions, `{speed}` and the like are numbers. */
  scripts: Record<Engine, string>;
  /** In Godot, for a game in three dimensions. */
  in3d?: string;
}
