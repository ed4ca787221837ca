// The plugins that the service offers, with their texts, prices and pictures.
import type { PluginTypeIn, ServerPluginKey } from '../renderer/core/plugins/pluginTypes';
import type { Piece } from './generation/art';
import type { Language } from './language';

/**
 * One text in each language of the service. Record demands a value for every member of Language,
 * so the catalogue can index by the language of a request without a fallback, and a language added
 * to that type turns up as a compile error at each text that lacks it.
 */
type Words = Record<Language, string>;

/**
 * For names that read the same in all languages: everywhere('2D') gives { en: '2D', ko: '2D', fr:
 * '2D' }. The languages are spelled out, so a new one has to be added here as well.
 */
const everywhere = (name: string): Words => ({ en: name, ko: name, fr: name });

/**
 * The keys are the category codes, and an offer may only use a code that stands here. The object
 * has no type annotation on purpose of that check: declared as Record<string, Words>, it would let
 * any string pass as a category. The plugin routes send the code itself and not these names.
 */
export const categoryNames = {
  GAME_DESIGN: { en: 'Game planning', ko: '게임 기획', fr: 'Conception de jeu' },
  IMAGE_GENERATION: everywhere('2D'),
  THREE_DIMENSION_GENERATION: everywhere('3D'),
  VIBE_CODING_AGENT: { en: 'Vibe coding', ko: '바이브 코딩', fr: 'Vibe coding' },
  SOUND_GENERATION: { en: 'Sound', ko: '사운드', fr: 'Son' },
};

/**
 * The type alone doesn't tie the billing type to the fields that are filled. That rule is kept by
 * the three helpers fixed, token and priced, so a price should be made with one of them and not
 * written out by hand.
 */
interface CreditPrice {
  /**
   * Tells a reader where the amounts are: in credit for FIXED and TOKEN, in items for
   * FEATURE_FIXED.
   */
  billingType: 'FIXED' | 'FEATURE_FIXED' | 'TOKEN';
  /**
   * Amounts are decimal text such as '10', so code that calculates with them has to convert them
   * first. Null goes with FEATURE_FIXED, which has no single amount.
   */
  credit: string | null;
  /**
   * One entry for each feature that has its own price, as in { feature: 'remesh', credit: '30' }.
   * The key is missing altogether from FIXED and TOKEN prices, so a reader must allow for
   * undefined.
   */
  items?: { feature: string; credit: string }[];
}

/** The plugins that draw after a few questions: all for images but the first. */
type DrawnKey = Exclude<ServerPluginKey<PluginTypeIn<'image' | 'ui_icon'>>, 'ART_GENERATOR'>;

/** English, Korean, French. */
type Answer = readonly [en: string, ko: string, fr: string];

/**
 * The mapped type of the offers demands one of these for each DrawnKey, so a new plugin of that
 * kind doesn't compile without it. Answers are told apart by position alone, English, Korean,
 * French, as in ['Fire', '불꽃', 'Feu']. All three are plain strings, so two that have changed
 * places raise no type error, unlike a wrong key in the texts of a title.
 */
export interface Drawing {
  /** The last part of its path. */
  slug: string;
  /** The pieces of `service/art` that it draws from. */
  art: Piece['kind'];
  /** What is asked when the prompt doesn't say it, with the answers that are offered. */
  questions: Record<string, Answer[]>;
}

/**
 * What is written by hand for one plugin. The plugin's key isn't a field here because it is
 * already the property name in the offers; it joins the rest when pluginCatalog is built, which
 * keeps the two from disagreeing.
 */
interface Offer {
  /**
   * Checked against the keys of categoryNames, so a misspelt code doesn't compile. The category
   * filter of the plugin route compares with this same code.
   */
  category: keyof typeof categoryNames;
  /**
   * Held in all languages at once; the language is picked anew for each request when the catalogue
   * is written out.
   */
  title: Words;
  description: Words;
  /**
   * Sent to clients with its fields unchanged, so a change of shape here changes the answers of
   * the plugin routes too.
   */
  creditPrice: CreditPrice;
  /** The two colours of its pictures. */
  tint: readonly [string, string];
  /** The shapes of its icon, drawn with white lines on 24 by 24. */
  glyph: string;
}

/**
 * An offer together with its key: the form in which importing code gets a plugin. The precise link
 * between a key and its drawing, which the type of the offers knows, is lost here, so code that
 * needs the drawing has to test for it even when it knows the key.
 */
export interface CatalogPlugin extends Offer {
  /**
   * The present key, not one of the former keys. Compare a stored key with it through pluginOfKey,
   * or channels made under an older key find nothing.
   */
  pluginKey: ServerPluginKey;
  /**
   * Undefined for plugins that ask no such questions, for example PLAN_AGENT, ART_GENERATOR and
   * CURATION_SPRITE_SHEET_GENERATOR.
   */
  drawing?: Drawing;
}

/**
 * A single amount for the plugin: fixed('10') gives { billingType: 'FIXED', credit: '10' }, with
 * no items key.
 */
const fixed = (credit: string): CreditPrice => ({ billingType: 'FIXED', credit });
/**
 * Has the same shape as a fixed price and differs in the billing type alone, so a reader that
 * looks only at credit can't tell the two apart: token('20') gives { billingType: 'TOKEN', credit:
 * '20' }.
 */
const token = (credit: string): CreditPrice => ({ billingType: 'TOKEN', credit });
/**
 * Makes one item of each property. Number keys become text, so priced({ 30: '50', 60: '90' })
 * gives the items { feature: '30', credit: '50' } and { feature: '60', credit: '90' }. JavaScript
 * lists whole-number keys first and in ascending order, however they are written; names such as
 * generate_model keep the order in which they stand.
 */
const priced = (features: Record<string, string>): CreditPrice => ({
  billingType: 'FEATURE_FIXED',
  credit: null,
  items: Object.entries(features).map(([feature, credit]) => ({ feature, credit })),
});

/**
 * Shared by plugins of a kind, so changing a pair recolours all that use it: the image pair serves
 * both the artwork and the turnaround. "as const" is needed because it makes each pair a tuple of
 * exactly two; without it they would be string arrays, which the tint of an offer doesn't accept.
 */
const tints = {
  planning: ['#5aa9f5', '#6a4cf0'],
  image: ['#ff7eb6', '#ff9d5c'],
  sprite: ['#45d39a', '#2bb6c4'],
  icon: ['#8b6dff', '#b06bff'],
  model: ['#46c2ff', '#5a6df5'],
  sound: ['#7fe08a', '#37c2a6'],
  code: ['#9aa0b5', '#6a72f0'],
} as const;

/** Whatever a client has a plugin for is in it; the order is that of the catalogue. */
const offers: { [Key in ServerPluginKey]: Offer & (Key extends DrawnKey ? { drawing: Drawing } : object) } = {
  PLAN_AGENT: {
    category: 'GAME_DESIGN',
    title: { en: 'Game planning', ko: '게임 기획', fr: 'Conception de jeu' },
    description: {
      en: 'Talk through your idea with a planning agent and get a design document that grows with it.',
      ko: '기획 에이전트와 아이디어를 이야기하고, 함께 자라는 기획 문서를 받으세요.',
      fr: 'Discutez de votre idée avec un agent et obtenez un document de conception qui évolue avec elle.',
    },
    creditPrice: token('20'),
    tint: tints.planning,
    glyph:
      '<path d="M14.106 5.553a2 2 0 0 0 1.788 0l3.659-1.83A1 1 0 0 1 21 4.619v12.764a1 1 0 0 1-.553.894l-4.553 2.277a2 2 0 0 1-1.788 0l-4.212-2.106a2 2 0 0 0-1.788 0l-3.659 1.83A1 1 0 0 1 3 19.381V6.618a1 1 0 0 1 .553-.894l4.553-2.277a2 2 0 0 1 1.788 0z"/><path d="M15 5.764v15"/><path d="M9 3.236v15"/>',
  },
  ART_GENERATOR: {
    category: 'IMAGE_GENERATION',
    title: { en: 'Artwork', ko: '게임 아트', fr: 'Illustrations' },
    description: {
      en: 'Key art, backgrounds and illustrations in the style of your game.',
      ko: '게임의 스타일에 맞는 키 아트, 배경, 일러스트를 만듭니다.',
      fr: 'Visuels clés, décors et illustrations dans le style de votre jeu.',
    },
    creditPrice: fixed('10'),
    tint: tints.image,
    glyph:
      '<path d="M12 22a1 1 0 0 1 0-20 10 9 0 0 1 10 9 5 5 0 0 1-5 5h-2.25a1.75 1.75 0 0 0-1.4 2.8l.3.4a1.75 1.75 0 0 1-1.4 2.8z"/><circle cx="13.5" cy="6.5" r=".5" fill="#fff"/><circle cx="17.5" cy="10.5" r=".5" fill="#fff"/><circle cx="6.5" cy="12.5" r=".5" fill="#fff"/><circle cx="8.5" cy="7.5" r=".5" fill="#fff"/>',
  },
  CURATION_CHARACTER_TURNAROUND_GENERATOR: {
    category: 'IMAGE_GENERATION',
    title: { en: 'Character turnaround', ko: '캐릭터 턴어라운드', fr: 'Vues du personnage' },
    description: {
      en: 'One character from the front, the side and the back, ready for modelling.',
      ko: '한 캐릭터의 앞, 옆, 뒤 모습을 모델링에 바로 쓸 수 있게 그립니다.',
      fr: 'Un personnage de face, de profil et de dos, prêt à modéliser.',
    },
    creditPrice: fixed('10'),
    drawing: {
      slug: 'character-turnaround',
      art: 'turnaround',
      questions: {
        gender: [
          ['Girl', '소녀', 'Fille'],
          ['Man', '남자', 'Homme'],
          ['Robot', '로봇', 'Robot'],
        ],
        outfit: [
          ['Pilot', '조종사', 'Pilote'],
          ['Diver', '잠수부', 'Plongeur'],
          ['Knight', '기사', 'Chevalier'],
        ],
      },
    },
    tint: tints.image,
    glyph:
      '<path d="m15.194 13.707 3.814 1.86-1.86 3.814"/><path d="M16.472 7.528A5 10 0 1 0 13 21.798"/><path d="M21.798 11A10 5 0 1 0 19 15.57"/>',
  },
  CURATION_SPRITE_SHEET_GENERATOR: {
    category: 'IMAGE_GENERATION',
    title: { en: 'Sprite sheet', ko: '스프라이트 시트', fr: 'Feuille de sprites' },
    description: {
      en: 'Turns one picture into a walking, jumping, fighting sprite.',
      ko: '한 장의 그림을 걷고 뛰고 싸우는 스프라이트로 바꿉니다.',
      fr: 'Transforme une image en sprite qui marche, saute et combat.',
    },
    creditPrice: fixed('65'),
    tint: tints.sprite,
    glyph:
      '<rect width="18" height="18" x="3" y="3" rx="2"/><path d="M3 9h18"/><path d="M3 15h18"/><path d="M9 3v18"/><path d="M15 3v18"/>',
  },
  CURATION_UI_GENERATOR: {
    category: 'IMAGE_GENERATION',
    title: { en: 'UI panels', ko: 'UI 패널', fr: 'Panneaux d’interface' },
    description: {
      en: 'Windows, buttons and bars that belong together.',
      ko: '서로 어울리는 창, 버튼, 게이지를 만듭니다.',
      fr: 'Des fenêtres, boutons et barres qui vont ensemble.',
    },
    creditPrice: fixed('10'),
    drawing: {
      slug: 'ui',
      art: 'ui-panels',
      questions: {
        component: [
          ['Menu with buttons', '버튼이 있는 메뉴', 'Menu avec boutons'],
          ['Inventory', '인벤토리', 'Inventaire'],
          ['Health and mana bars', '체력과 마나 게이지', 'Barres de vie et de mana'],
        ],
        material: [
          ['Wood', '나무', 'Bois'],
          ['Stone', '바위', 'Pierre'],
          ['Paper', '종이', 'Papier'],
        ],
      },
    },
    tint: tints.icon,
    glyph: '<rect width="18" height="18" x="3" y="3" rx="2"/><path d="M3 9h18"/><path d="M9 21V9"/>',
  },
  CURATION_INGAME_ICON_GENERATOR: {
    category: 'IMAGE_GENERATION',
    title: { en: 'In-game icons', ko: '인게임 아이콘', fr: 'Icônes en jeu' },
    description: {
      en: 'Items, resources and rewards, readable at 32 pixels.',
      ko: '32픽셀에서도 알아볼 수 있는 아이템, 자원, 보상 아이콘입니다.',
      fr: 'Objets, ressources et récompenses, lisibles à 32 pixels.',
    },
    creditPrice: fixed('10'),
    drawing: {
      slug: 'ingame-icon',
      art: 'item-icon',
      questions: {
        object: [
          ['Sword', '장검', 'Épée'],
          ['Potion', '물약', 'Potion'],
          ['Gem', '보석', 'Gemme'],
          ['Key', '열쇠', 'Clé'],
          ['Shield', '방패', 'Bouclier'],
          ['Book', '마법서', 'Livre'],
        ],
      },
    },
    tint: tints.icon,
    glyph:
      '<path d="M10.5 3 8 9l4 13 4-13-2.5-6"/><path d="M17 3a2 2 0 0 1 1.6.8l3 4a2 2 0 0 1 .013 2.382l-7.99 10.986a2 2 0 0 1-3.247 0l-7.99-10.986A2 2 0 0 1 2.4 7.8l2.998-3.997A2 2 0 0 1 7 3z"/><path d="M2 9h20"/>',
  },
  CURATION_SKILL_ICON_GENERATOR: {
    category: 'IMAGE_GENERATION',
    title: { en: 'Skill icons', ko: '스킬 아이콘', fr: 'Icônes de compétences' },
    description: {
      en: 'Spells and skills with one strong shape and one element each.',
      ko: '스킬마다 하나의 뚜렷한 형태와 속성을 담습니다.',
      fr: 'Sorts et compétences, chacun avec une forme forte et un élément.',
    },
    creditPrice: fixed('10'),
    drawing: {
      slug: 'skill-icon',
      art: 'skill-icon',
      questions: {
        element: [
          ['Fire', '불꽃', 'Feu'],
          ['Ice', '얼음', 'Glace'],
          ['Lightning', '번개', 'Éclair'],
          ['Poison', '맹독', 'Poison'],
          ['Light', '빛의 힘', 'Lumière'],
          ['Wind', '바람', 'Vent'],
        ],
        skillType: [
          ['Attack', '공격', 'Attaque'],
          ['Shield', '방패', 'Bouclier'],
          ['Heal', '회복', 'Soin'],
        ],
      },
    },
    tint: tints.icon,
    glyph:
      '<path d="m13 19 6-6"/><path d="M14.5 17.5 3.586 6.586A2 2 0 0 1 3 5.172V3h2.172a2 2 0 0 1 1.414.586L17.5 14.5"/><path d="m14.828 6.172 2.586-2.586A2 2 0 0 1 18.828 3H21v2.172a2 2 0 0 1-.586 1.414l-2.586 2.586"/><path d="m16 16 4 4"/><path d="m19 21 2-2"/><path d="m5 14 4 4"/><path d="m5 21-2-2"/><path d="M7.5 16.5 4 20"/>',
  },
  CURATION_GAME_ICON_GENERATOR: {
    category: 'IMAGE_GENERATION',
    title: { en: 'App icon', ko: '앱 아이콘', fr: 'Icône d’application' },
    description: {
      en: 'The first thing that players see of your game, for every store.',
      ko: '플레이어가 가장 먼저 만나는 게임의 얼굴을 모든 스토어용으로 만듭니다.',
      fr: 'La première chose que les joueurs voient de votre jeu, pour chaque boutique.',
    },
    creditPrice: fixed('10'),
    drawing: {
      slug: 'game-icon',
      art: 'app-icon',
      questions: {
        motif: [
          ['Airship', '비행선', 'Dirigeable'],
          ['Golem', '골렘', 'Golem'],
          ['Diver', '잠수부', 'Plongeur'],
          ['Island', '섬', 'Île'],
        ],
        iconType: [
          ['Launcher icon', '런처 아이콘', 'Icône de lancement'],
          ['Logo / title', '로고·타이틀', 'Logo / titre'],
        ],
      },
    },
    tint: tints.icon,
    glyph: '<rect x="2" y="4" width="20" height="16" rx="2"/><path d="M14 4v4"/><path d="M18 4v4"/><path d="M2 8h20"/>',
  },
  GENERAL_3D_GENERATOR: {
    category: 'THREE_DIMENSION_GENERATION',
    title: { en: 'AI 3D maker', ko: 'AI 3D 메이커', fr: 'Créateur 3D IA' },
    description: {
      en: 'From a picture to a textured, rigged and animated model.',
      ko: '그림 한 장에서 텍스처, 리깅, 애니메이션을 갖춘 모델까지 만듭니다.',
      fr: 'D’une image à un modèle texturé, squeletté et animé.',
    },
    creditPrice: priced({
      generate_model: '120',
      remesh: '30',
      texture: '60',
      auto_rig: '40',
      animation_retarget: '20',
      download_convert: '5',
    }),
    tint: tints.model,
    glyph:
      '<path d="M21 8a2 2 0 0 0-1-1.73l-7-4a2 2 0 0 0-2 0l-7 4A2 2 0 0 0 3 8v8a2 2 0 0 0 1 1.73l7 4a2 2 0 0 0 2 0l7-4A2 2 0 0 0 21 16Z"/><path d="m3.3 7 8.7 5 8.7-5"/><path d="M12 22V12"/>',
  },
  CURATION_SOUND_BGM_GENERATOR: {
    category: 'SOUND_GENERATION',
    title: { en: 'Background music', ko: '배경음악', fr: 'Musique de fond' },
    description: {
      en: 'Loops and themes of up to three minutes for every scene.',
      ko: '모든 장면을 위한 최대 3분 길이의 루프와 테마곡입니다.',
      fr: 'Boucles et thèmes de trois minutes au plus pour chaque scène.',
    },
    creditPrice: priced({ 30: '50', 60: '90', 120: '160', 190: '240' }),
    tint: tints.sound,
    glyph:
      '<path d="M21 16V3a1 1 0 0 0-1.28-.96l-10 2.917a1 1 0 0 0-.72.96V19"/><circle cx="18" cy="16" r="3"/><circle cx="6" cy="19" r="3"/>',
  },
  CURATION_SOUND_SFX_GENERATOR: {
    category: 'SOUND_GENERATION',
    title: { en: 'Sound effects', ko: '효과음', fr: 'Effets sonores' },
    description: {
      en: 'Steps, swords, doors and dragons from a short description.',
      ko: '짧은 설명으로 발소리, 검, 문, 용의 소리를 만듭니다.',
      fr: 'Pas, épées, portes et dragons à partir d’une courte description.',
    },
    creditPrice: fixed('20'),
    tint: tints.sound,
    glyph:
      '<path d="M2 10v3"/><path d="M6 6v11"/><path d="M10 3v18"/><path d="M14 8v7"/><path d="M18 5v13"/><path d="M22 10v3"/>',
  },
  CURATION_SOUND_VOICE_GENERATOR: {
    category: 'SOUND_GENERATION',
    title: { en: 'Voice', ko: '음성', fr: 'Voix' },
    description: {
      en: 'Characters who speak your script, with the feelings that you mark.',
      ko: '대본에 표시한 감정 그대로 캐릭터가 말합니다.',
      fr: 'Des personnages qui disent votre texte, avec les émotions que vous indiquez.',
    },
    creditPrice: priced({ 200: '10', 1000: '40', 5000: '180' }),
    tint: tints.sound,
    glyph: '<path d="M12 19v3"/><path d="M19 10v2a7 7 0 0 1-14 0v-2"/><rect x="9" y="2" width="6" height="13" rx="3"/>',
  },
  CURATION_SOUND_CODE_GENERATOR: {
    category: 'SOUND_GENERATION',
    title: { en: 'Sound code', ko: '사운드 코드', fr: 'Code sonore' },
    description: {
      en: 'Music written as code that your game plays and changes while it runs.',
      ko: '게임이 실행되는 동안 연주하고 바꿀 수 있는 코드 형태의 음악입니다.',
      fr: 'De la musique écrite en code, que votre jeu joue et modifie en direct.',
    },
    creditPrice: fixed('20'),
    tint: tints.sound,
    glyph: '<path d="m18 16 4-4-4-4"/><path d="m6 8-4 4 4 4"/><path d="m14.5 4-5 16"/>',
  },
  GODOT_VIBE_CODING_AGENT: {
    category: 'VIBE_CODING_AGENT',
    title: { en: 'Godot code editor', ko: 'Godot 코드 에디터', fr: 'Éditeur de code Godot' },
    description: {
      en: 'Write your Godot game with an agent that knows the whole project.',
      ko: '프로젝트 전체를 아는 에이전트와 함께 Godot 게임을 만드세요.',
      fr: 'Écrivez votre jeu Godot avec un agent qui connaît tout le projet.',
    },
    creditPrice: token('15'),
    tint: tints.code,
    glyph:
      '<path d="M12 8V4H8"/><rect width="16" height="12" x="4" y="8" rx="2"/><path d="M2 14h2"/><path d="M20 14h2"/><path d="M15 13v2"/><path d="M9 13v2"/>',
  },
  UNITY_VIBE_CODING_AGENT: {
    category: 'VIBE_CODING_AGENT',
    title: { en: 'Unity code agent', ko: 'Unity 코드 에이전트', fr: 'Agent de code Unity' },
    description: {
      en: 'An agent for C# scripts in Unity projects.',
      ko: 'Unity 프로젝트의 C# 스크립트를 위한 에이전트입니다.',
      fr: 'Un agent pour les scripts C# des projets Unity.',
    },
    creditPrice: token('15'),
    tint: tints.code,
    glyph: '<path d="m18 16 4-4-4-4"/><path d="m6 8-4 4 4 4"/><path d="m14.5 4-5 16"/>',
  },
  LUA_VIBE_CODING_AGENT: {
    category: 'VIBE_CODING_AGENT',
    title: { en: 'Roblox Lua agent', ko: 'Roblox Lua 에이전트', fr: 'Agent Lua pour Roblox' },
    description: {
      en: 'An agent for Lua scripts in Roblox games.',
      ko: 'Roblox 게임의 Lua 스크립트를 위한 에이전트입니다.',
      fr: 'Un agent pour les scripts Lua des jeux Roblox.',
    },
    creditPrice: token('15'),
    tint: tints.code,
    glyph: '<path d="m18 16 4-4-4-4"/><path d="m6 8-4 4 4 4"/><path d="m14.5 4-5 16"/>',
  },
};

/**
 * Built once, when the module loads, in the order in which the offers are written. That order
 * matters beyond display: the plugin routes number the plugins by position, so PLAN_AGENT gets id
 * 1 and ART_GENERATOR id 2, and an offer put between them would move ART_GENERATOR and all after
 * it up by one. Object.entries types its keys as plain strings; the cast holds because the type of
 * the offers admits no other keys than those of ServerPluginKey.
 */
export const pluginCatalog: readonly CatalogPlugin[] = Object.entries<Offer & { drawing?: Drawing }>(offers).map(
  ([pluginKey, offer]) => ({ pluginKey: pluginKey as ServerPluginKey, ...offer }),
);

/** Work channels keep the key under which their plugin was known when they were made. */
const formerKeys: Record<string, string> = {
  GENERAL_GAME_DESIGN_AGENT: 'PLAN_AGENT',
  CURATION_MUSIC_BGM_GENERATOR: 'CURATION_SOUND_BGM_GENERATOR',
  CURATION_MUSIC_SFX_GENERATOR: 'CURATION_SOUND_SFX_GENERATOR',
};

/**
 * Translates a former key and then searches: 'CURATION_MUSIC_BGM_GENERATOR' finds the plugin
 * 'CURATION_SOUND_BGM_GENERATOR', while a present key is used as it is. An unknown key gives
 * undefined, which the caller has to handle. The translation is a single step, so when a plugin is
 * renamed again, its older entries in formerKeys must point straight to the newest key.
 */
export const pluginOfKey = (key: string): CatalogPlugin | undefined =>
  pluginCatalog.find(({ pluginKey }) => pluginKey === (formerKeys[key] ?? key));
