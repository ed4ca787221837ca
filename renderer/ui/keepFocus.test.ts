import { afterEach, beforeEach, expect, it } from 'vitest';
import { keepFocus } from './keepFocus';

let stop = () => {};
const element = (id: string) => document.getElementById(id) as HTMLButtonElement;
const focusedId = () => document.activeElement?.id;
const settled = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 20)));

beforeEach(() => {
  document.body.innerHTML = `
    <main id="home" tabindex="-1">
      <div id="form"><input id="name"><button id="save">Save</button></div>
      <ul><li><button id="first"></button></li><li id="row"><button id="second"></button></li><li><button id="third"></button></li></ul>
    </main>`;
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab' }));
  stop = keepFocus(document, () => element('home'));
});
afterEach(() => stop());

/** Browsers take the focus from what is disabled; this one has to be told. */
async function startWork(control: HTMLButtonElement): Promise<void> {
  control.focus();
  control.blur();
  control.ariaBusy = 'true';
  control.disabled = true;
  await settled();
}

async function endWork(control: HTMLButtonElement, disabled = false): Promise<void> {
  control.ariaBusy = 'false';
  control.disabled = disabled;
  await settled();
}

it('gives the focus back to a control that was disabled while it worked', async () => {
  await startWork(element('save'));
  expect(focusedId()).toBe('');
  await endWork(element('save'));
  expect(focusedId()).toBe('save');
});

it('leaves it with what a person has chosen meanwhile, and where a person has left a control', async () => {
  await startWork(element('save'));
  element('first').focus();
  await endWork(element('save'));
  expect(focusedId()).toBe('first');

  element('first').blur();
  await settled();
  expect(focusedId()).toBe('');
});

async function remove(id: string, control: string): Promise<void> {
  element(control).focus();
  element(control).blur();
  element(id).remove();
  await settled();
}

it('goes to the neighbour of a control that stays disabled or is gone, and to the screen when all is gone', async () => {
  await startWork(element('save'));
  await endWork(element('save'), true);
  expect(focusedId()).toBe('name');

  await remove('row', 'second');
  expect(focusedId()).toBe('third');
  element('third').focus();
  element('third').blur();
  element('home').replaceChildren();
  await settled();
  expect(focusedId()).toBe('home');
});

it('goes to the screen when a dialog beside it closes, not to its last control', async () => {
  document.body.insertAdjacentHTML('beforeend', '<div id="dialog"><button id="confirm"></button></div>');
  await remove('dialog', 'confirm');
  expect(focusedId()).toBe('home');
});

it('leaves what is hidden', async () => {
  element('second').focus();
  element('second').blur();
  element('row').hidden = true;
  await settled();
  expect(focusedId()).toBe('third');
});

it('goes to what has been opened in place of a control and all around it, once that is there', async () => {
  element('save').focus();
  element('save').blur();
  element('form').outerHTML = '<div id="next"><p aria-busy="true">Loading…</p></div>';
  await settled();
  expect(focusedId()).toBe('');
  element('next').innerHTML = '<button id="open">Open</button>';
  await settled();
  expect(focusedId()).toBe('open');

  element('open').blur();
  element('next').outerHTML = '<p id="end">Paid.</p>';
  await settled();
  expect(focusedId()).toBe('end');
});

it('goes to no text field after a click: the next key is not meant for it', async () => {
  window.dispatchEvent(new Event('pointerdown'));
  await remove('save', 'save');
  expect(focusedId()).toBe('home');
});

it('passes what only stands between a control and the nearest one', async () => {
  element('form').innerHTML = '<button id="kept"></button><p>Text</p><button id="gone"></button>';
  await remove('gone', 'gone');
  expect(focusedId()).toBe('kept');
});
