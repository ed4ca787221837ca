import { afterEach, describe, expect, it } from 'vitest';
import { setCurrentLanguage } from '../../text';
import { charsToNextCreditTier, estimateCreditCost } from './creditEstimate';
import { dropdownOptionLabel, presetCurationAnswers, resolveDropdownValues, translateMediaLabel } from './inputValues';
import { getMediaInputConfig } from './mediaInputConfig';
import { parseVoiceScript, serializeVoiceScript } from './voiceScript';

const bgm = getMediaInputConfig('sound.bgm', 'sound');
const voice = getMediaInputConfig('sound.voice', 'sound');
const standing = getMediaInputConfig('image.standing_image', 'image');

afterEach(() => setCurrentLanguage('en'));

it('knows what each plugin asks for, and what stands in for others of a category', () => {
  expect(getMediaInputConfig('image.unheard_of', 'image')).toBe(standing);
  expect(getMediaInputConfig('three_d.ai_maker', 'three_d')).toBe(getMediaInputConfig('image.artwork', 'image'));
  expect(getMediaInputConfig('sprite.sprite', 'sprite')).toMatchObject({ referenceRequired: true, creditCost: 65 });
});

describe('the price', () => {
  it('is the catalogue’s for the chosen length, and the base where it has none', () => {
    const priced = { ...bgm, featureCreditCosts: { 120: 90, 60: 0 } };
    const costs = ['30', '60', '120'].map((duration) => estimateCreditCost(priced, { duration }));
    expect(costs).toEqual([50, 0, 90]);
    expect(estimateCreditCost(bgm, { duration: '120' })).toBe(50);
  });

  it.each([
    [0, 1, 201],
    [200, 1, 1],
    [201, 2, 800],
    [1000, 2, 1],
    [1001, 3, null],
    [5001, 10, null],
  ])('of %i characters is %i, with %s to the next', (length, cost, next) => {
    const priced = { ...voice, featureCreditCosts: { 200: 1, 1000: 2, 5000: 3 } };
    expect(estimateCreditCost(priced, {}, length)).toBe(cost);
    expect(charsToNextCreditTier(length, priced.promptCreditTiers ?? [])).toBe(next);
  });
});

it.each([
  ['16:9', '2048x1152'],
  ['1152x2048', '1152x2048'],
  ['4:3', '1024x1024'],
  ['', '1024x1024'],
])('takes the ratio %s for the size %s, and drops what is no option', (ratio, size) => {
  const values = resolveDropdownValues(standing.dropdowns, { ratio, imageDetail: 'oil', mood: 'Calm' });
  expect(values).toEqual({ ratio: size, imageDetail: 'illustration' });
});

it('keeps one earlier answer a question, where it is still offered', () => {
  const earlier = { genre: ['Western', 'Horror', 'RPG'], style: ['Baroque'], mood: ['Calm'] };
  expect(presetCurationAnswers(earlier, standing.curation)).toEqual({ genre: ['Horror'] });
});

it('shows options and labels in the language of the application', () => {
  const [, ratio] = standing.dropdowns;
  expect(dropdownOptionLabel(bgm.dropdowns[0]!, '120')).toBe('120 sec');
  expect(dropdownOptionLabel(ratio!, '2048x1152')).toBe('16:9 (2048×1152)');
  setCurrentLanguage('ko');
  expect(translateMediaLabel('media.refImage')).toBe('참조 이미지');
  expect(translateMediaLabel('Inventory')).toBe('Inventory');
});

describe('a voice script', () => {
  it('has a row for each line, with the emotion that stands in front', () => {
    const script = '[happy] Hello\n[whispers]Come\n[HAPPY] No\n[bored] Yawn\nSo [sad] it is';
    expect(parseVoiceScript(script)).toEqual([
      { emotion: 'Happy', text: 'Hello' },
      { emotion: 'Whisper', text: 'Come' },
      { emotion: 'Default', text: '[HAPPY] No' },
      { emotion: 'Default', text: '[bored] Yawn' },
      { emotion: 'Default', text: 'So [sad] it is' },
    ]);
    expect(parseVoiceScript('')).toEqual([{ emotion: 'Default', text: '' }]);
  });

  it('leaves out rows that say nothing', () => {
    const rows = [
      { emotion: 'Happy', text: ' Hello ' },
      { emotion: 'Default', text: '  ' },
      { emotion: 'Whisper', text: 'Come' },
      { emotion: 'Bored', text: 'Yawn' },
    ];
    expect(serializeVoiceScript(rows)).toBe('[happy] Hello\n[whispers] Come\nYawn');
  });
});
