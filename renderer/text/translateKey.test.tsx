/*
 * Checks how keys become texts: plural forms, regions, missing keys, users' names that look like
 * markup, and components that follow the current language. Nothing is mocked, so the expected
 * sentences depend on the wording of the catalogs.
 */
import { act, render, screen } from '@testing-library/react';
import { afterEach, describe, expect, it } from 'vitest';
import { categoryLabel, translateLabel } from './labels';
import { RichText } from './RichText';
import { switchUiLanguage, useTranslation } from './runtime';
import { translateKey } from './translateKey';

const Close = () => useTranslation().t('common.close');

// The current language is shared by the tests; Vitest awaits the returned promise.
afterEach(() => switchUiLanguage('en'));

describe('translateKey', () => {
  // French counts 0 as `one` and 1,000,000 as `many`, which falls back to `_other` if there is no
  // `_many` text. Only the exact `fr-CA` reads Canadian texts. `settings` is a branch of the tree
  // and not a text, so the key comes back.
  it.each([
    ['quantity.item', 'en', { count: 1, value: 1 }, '1 item'],
    ['quantity.item', 'en', { count: 0, value: 0 }, '0 items'],
    ['quantity.item', 'ko', { count: 1, value: 1 }, '1개'],
    ['quantity.deleted', 'fr-FR', { count: 0, value: 0 }, '0 élément supprimé.'],
    ['quantity.deleted', 'fr-FR', { count: 1_000_000, value: 'x' }, 'x éléments supprimés.'],
    // A count makes no difference to a key without plural forms.
    ['common.close', 'en', { count: 3 }, 'Close'],
    ['quantity.fileLimit', 'en', undefined, 'You can attach up to  files.'],
    ['code.saveChanges', 'fr-CA', undefined, 'Enregistrer les modifications?'],
    ['code.saveChanges', 'fr-ca', undefined, 'Enregistrer les modifications ?'],
    ['queueStatus.canceled', 'fr-FR', undefined, 'Annulé'],
    ['account.planCanceled', 'fr-FR', undefined, 'Résilié'],
    ['settings', 'en', undefined, 'settings'],
    ['settings.nowhere', 'en', undefined, 'settings.nowhere'],
    ['constructor.name', 'en', undefined, 'constructor.name'],
  ])('looks up %s in %s with %j', (key, language, values, text) => {
    expect(translateKey(key, language, values)).toBe(text);
  });
});

describe('names of users', () => {
  // Each would change if some step read it as HTML, a replacement pattern, a placeholder, a nested
  // key or an entity.
  const names = ['<strong>x</strong>', '$&', '$1', '{{name}}', '$t(common.close)', '&amp;'];

  it.each(names)('appear as they are: %s', (name) => {
    const sentence = `Open ${name}`;
    expect(translateKey('projectCard.open', 'en', { name })).toBe(sentence);
    expect(translateLabel('projectCard.open', { name })).toBe(sentence);

    const { container } = render(<RichText textKey="actions.projectDeleteConfirm" values={{ name }} />);
    // The one element belongs to the sentence; a second would come from the name.
    expect(container.querySelectorAll('strong')).toHaveLength(1);
    expect(container.querySelector('strong')?.textContent).toBe(name);
    expect(container.textContent).toMatch(/^Delete .* along with all of its folders/);
  });
});

it('shows components and labels in the current language', async () => {
  render(<Close />);
  expect(screen.getByText('Close')).toBeDefined();
  // `act` lets the component render again before the next check.
  await act(() => switchUiLanguage('ko'));
  expect(screen.getByText('닫기')).toBeDefined();
  expect(categoryLabel('planning')).toBe('게임 기획');
});
