/*
 * Reads the look of the page from its root element and turns it into a theme for the editor. The
 * tone comes from the root's attributes and computed style, and a hook keeps a component in step
 * with it by watching those attributes. The two tables map token types and parts of the editor to
 * names of CSS custom properties, and applying the theme looks up their values at that moment. So
 * the root must already carry its new look when the theme is applied; the tone passed in picks
 * only the base and the name of the theme.
 */
import { useEffect, useState } from 'react';
import type { Monaco } from './loadEditor';

type EditorTone = 'light' | 'dark';

/**
 * One sign of light is enough, even if another says dark: the data-theme attribute, the class, or
 * a computed color-scheme of exactly "light". With none of them, including a scheme such as
 * "normal" or "light dark", the answer is dark.
 */
export function editorTone(): EditorTone {
  const root = document.documentElement;
  const isLight =
    root.dataset.theme === 'light' ||
    root.classList.contains('light') ||
    getComputedStyle(root).colorScheme === 'light';
  return isLight ? 'light' : 'dark';
}

/** Follows the application between light and dark. */
export function useEditorTheme(): EditorTone {
  // The first render says dark whatever the page shows; the effect corrects it after mounting.
  const [tone, setTone] = useState<EditorTone>('dark');
  useEffect(() => {
    const update = () => setTone(editorTone());
    // The observer reports later changes only, so the present tone has to be read once by hand.
    update();
    const observer = new MutationObserver(update);
    // These are the attributes through which the root can change its tone: the first two are read
    // directly, and an inline style can set color-scheme. Naming them in the filter also turns on
    // the watching of attributes.
    observer.observe(document.documentElement, { attributeFilter: ['class', 'data-theme', 'style'] });
    return () => observer.disconnect();
  }, []);
  return tone;
}

/** Tokens of the languages, by the application's colours. */
const TEXT_COLORS = {
  ink: ['', 'delimiter', 'identifier', 'operator', 'variable'],
  'accent-strong': ['keyword', 'tag', 'annotation', 'metatag', 'attribute.name.css'],
  info: ['type', 'namespace', 'predefined', 'attribute.name', 'string.key', 'key', 'variable.predefined'],
  warning: ['number', 'constant', 'string.escape', 'attribute.value.number', 'attribute.value.unit'],
  success: ['string', 'regexp', 'attribute.value'],
  danger: ['string.invalid', 'invalid'],
  subtle: ['comment'],
} as const;

/** What the editor draws around the text: a colour of the application, and how much of it in hexadecimal digits. */
const SURFACE_COLORS = {
  focusBorder: 'accent',
  foreground: 'ink',
  'widget.shadow': 'black/77',
  'icon.foreground': 'muted',
  'textLink.foreground': 'accent-strong',
  'editor.background': 'background',
  'editor.foreground': 'ink',
  'editor.selectionBackground': 'accent/4d',
  'editor.inactiveSelectionBackground': 'accent/33',
  'editor.selectionHighlightBackground': 'accent/26',
  'editor.wordHighlightBackground': 'accent/26',
  'editor.wordHighlightStrongBackground': 'accent/33',
  'editor.findMatchBackground': 'warning/66',
  'editor.findMatchHighlightBackground': 'warning/33',
  'editor.lineHighlightBackground': 'black/00',
  'editor.lineHighlightBorder': 'black/00',
  'editorCursor.foreground': 'ink',
  'editorLineNumber.foreground': 'subtle/dc',
  'editorLineNumber.activeForeground': 'ink',
  'editorLineNumber.dimmedForeground': 'subtle/dc',
  'editorIndentGuide.background1': 'line-soft',
  'editorIndentGuide.activeBackground1': 'line',
  'editorWhitespace.foreground': 'line-strong',
  'editorBracketMatch.background': 'accent/33',
  'editorBracketMatch.border': 'black/00',
  'editorBracketHighlight.foreground1': 'ink',
  'editorBracketHighlight.foreground2': 'ink',
  'editorBracketHighlight.foreground3': 'ink',
  'editorBracketHighlight.unexpectedBracket.foreground': 'danger',
  'editorError.foreground': 'danger',
  'editorWarning.foreground': 'warning',
  'editorInfo.foreground': 'info',
  'editorOverviewRuler.border': 'black/00',
  'editorWidget.background': 'surface-raised',
  'editorWidget.foreground': 'ink',
  'editorWidget.border': 'line',
  'editorHoverWidget.background': 'surface-raised',
  'editorHoverWidget.border': 'line',
  'editorSuggestWidget.background': 'surface-raised',
  'editorSuggestWidget.border': 'line',
  'editorSuggestWidget.selectedBackground': 'accent/40',
  'editorSuggestWidget.selectedForeground': 'ink',
  'editorSuggestWidget.highlightForeground': 'accent-strong',
  'editorSuggestWidget.focusHighlightForeground': 'accent-strong',
  'list.hoverBackground': 'surface-hover',
  'list.focusBackground': 'accent/40',
  'list.activeSelectionBackground': 'accent/40',
  'list.activeSelectionForeground': 'ink',
  'list.highlightForeground': 'accent-strong',
  'quickInput.background': 'surface-raised',
  'quickInputList.focusBackground': 'accent/40',
  'quickInputList.focusForeground': 'ink',
  'menu.background': 'surface-raised',
  'menu.foreground': 'ink',
  'menu.border': 'line',
  'menu.selectionBackground': 'surface-hover',
  'menu.selectionForeground': 'ink',
  'menu.separatorBackground': 'line-soft',
  'input.background': 'background',
  'input.foreground': 'ink',
  'input.border': 'line',
  'input.placeholderForeground': 'subtle',
  'inputValidation.infoBackground': 'surface-raised',
  'inputValidation.infoForeground': 'ink',
  'inputValidation.infoBorder': 'line',
  'inputOption.activeBackground': 'accent/4d',
  'inputOption.activeBorder': 'accent',
  'inputOption.activeForeground': 'ink',
  'button.background': 'accent-button',
  'button.foreground': 'white',
  'scrollbar.shadow': 'black/00',
  'scrollbarSlider.background': 'line/99',
  'scrollbarSlider.hoverBackground': 'line-strong/99',
  'scrollbarSlider.activeBackground': 'line-strong',
  'minimap.background': 'background',
  'minimapSlider.background': 'ink/0d',
  'minimapSlider.hoverBackground': 'ink/1a',
  // In a new line the backgrounds of text and line overlap, and every colour of the text must stay readable on both.
  'diffEditor.insertedTextBackground': 'success/18',
  'diffEditor.removedTextBackground': 'danger/18',
  'diffEditor.insertedLineBackground': 'success/12',
  'diffEditor.removedLineBackground': 'danger/12',
  'diffEditor.diagonalFill': 'line-soft',
  'diffEditor.border': 'line-soft',
  'peekViewEditor.background': 'surface',
  'peekViewResult.background': 'surface-raised',
  'peekViewTitle.background': 'surface-raised',
  'peekView.border': 'accent',
} as const;

/** Draws every editor of the page in the application's colours. */
export function applyEditorTheme({ editor }: Monaco, tone: EditorTone): void {
  const tokens = getComputedStyle(document.documentElement);
  const colorOf = (name: string) => {
    // "accent/4d" gives the token "accent" and the strength "4d"; a plain "ink" gets an empty
    // strength and stays opaque.
    const [token, strength = ''] = name.split('/');
    // An undefined property reads as an empty string, and a defined one may carry spaces from the
    // stylesheet.
    const color = tokens.getPropertyValue(`--color-${token}`).trim();
    // The editor knows only #rrggbb.
    const long = color.length === 4 ? color.replace(/[^#]/g, '$&$&') : color;
    // With "accent/4d", a colour of #abc becomes #aabbcc and then #aabbcc4d. An empty colour must
    // stay empty, or the strength alone would pass for a colour.
    return long && `${long}${strength}`;
  };
  // One rule for each token name. The empty name under "ink" is the default for tokens that no
  // other rule matches.
  const rules = Object.entries(TEXT_COLORS).flatMap(([color, names]) =>
    names.map((token) => ({ token, foreground: colorOf(color) || undefined })),
  );
  // A part whose colour is missing is left out altogether instead of being passed on as an empty
  // string.
  const colors = Object.entries(SURFACE_COLORS).flatMap(([part, color]) => {
    const value = colorOf(color);
    return value ? [[part, value]] : [];
  });
  // These set only the font style, so the colour of such text comes from the default rule.
  const styles = [
    { token: 'emphasis', fontStyle: 'italic' },
    { token: 'strong', fontStyle: 'bold' },
  ];
  const name = `quorvel-${tone}`;
  // Applying the same tone again replaces the theme of that name with freshly read colours. Since
  // nothing is inherited, the token rules of the base aren't merged in, and the tables above have
  // to cover what should be coloured.
  editor.defineTheme(name, {
    base: tone === 'light' ? 'vs' : 'vs-dark',
    inherit: false,
    rules: [...rules, ...styles],
    colors: Object.fromEntries(colors),
  });
  // Has to follow the definition, because the editor selects a theme by a name it already knows.
  editor.setTheme(name);
}
