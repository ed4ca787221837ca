// The words of a prompt, in English: common things are understood in Korean and French too.

/**
 * Korean first, French second. Korean words are looked for within others, since their endings change; French ones
 * stand alone and have no accents here. French words that mean something else in English are left out.
 */
const translations: Record<string, readonly [korean: string, french: string]> = {
  // places
  island: ['섬', 'ile, ilot'],
  floating: ['떠 있는, 떠있는, 공중', 'flottant, flottante'],
  lighthouse: ['등대', 'phare'],
  castle: ['성채, 고성, 성벽, 궁전, 중세 성', 'chateau'],
  fortress: ['요새', 'forteresse'],
  forest: ['숲', 'foret, bois'],
  jungle: ['정글, 밀림', 'jungle'],
  mushroom: ['버섯', 'champignon'],
  mountain: ['산맥, 산속, 산꼭대기', 'montagne'],
  cliff: ['절벽', 'falaise'],
  canyon: ['협곡', 'canyon'],
  valley: ['계곡, 골짜기', 'vallee'],
  waterfall: ['폭포', 'cascade'],
  river: ['강가, 강물, 강이, 강을', 'riviere, fleuve'],
  bridge: ['다리 위, 돌다리, 출렁다리', 'pont'],
  desert: ['사막', 'desert'],
  oasis: ['오아시스', 'oasis'],
  pyramid: ['피라미드', 'pyramide'],
  meadow: ['초원, 들판, 풀밭', 'prairie'],
  farm: ['농장', 'ferme'],
  windmill: ['풍차', 'moulin'],
  village: ['마을', 'village'],
  city: ['도시', 'ville'],
  street: ['거리', 'rue'],
  harbour: ['항구, 부두', 'port'],
  sea: ['바다, 해변', 'mer, plage'],
  underwater: ['수중, 바닷속, 물속', 'sous-marin, sous-marine'],
  temple: ['신전, 사원', 'temple'],
  ruins: ['유적, 폐허', 'ruine'],
  cave: ['동굴', 'grotte, caverne'],
  dungeon: ['던전, 지하 감옥', 'donjon, cachot'],
  volcano: ['화산', 'volcan'],
  lava: ['용암', 'lave'],
  workshop: ['작업실, 공방', 'atelier'],
  shop: ['상점, 가게', 'boutique, magasin'],
  interior: ['실내, 방 안', 'interieur, chambre'],
  // light and weather
  snow: ['눈 덮인, 눈덮인, 설원, 눈밭, 눈 내리는', 'neige, enneige'],
  winter: ['겨울', 'hiver'],
  autumn: ['가을, 단풍', 'automne'],
  spring: ['봄날, 봄의', 'printemps'],
  night: ['밤', 'nuit'],
  morning: ['아침, 새벽', 'matin, aube'],
  sunset: ['노을, 석양', 'crepuscule'],
  dusk: ['황혼, 해질녘', 'crepuscule'],
  moon: ['달빛, 보름달', 'lune'],
  sun: ['태양, 햇살', 'soleil'],
  clouds: ['구름', 'nuage'],
  sky: ['하늘', 'ciel'],
  aurora: ['오로라', 'aurore'],
  ice: ['얼음, 빙하', 'glace'],
  fire: ['불꽃, 화염, 불의, 불을, 화염구', 'feu, flamme'],
  water: ['물결, 물방울', 'eau'],
  lightning: ['번개, 전기', 'eclair, foudre'],
  wind: ['바람', 'vent'],
  light: ['빛의, 빛나는', 'lumiere'],
  dark: ['어두운, 어둠', 'sombre, tenebres'],
  // people and creatures
  character: ['캐릭터, 인물', 'personnage'],
  hero: ['영웅, 주인공, 용사', 'heros, heroine'],
  girl: ['소녀, 여자', 'fille'],
  pilot: ['조종사, 파일럿', 'pilote'],
  courier: ['배달부, 우체부, 전령', 'coursier, messager, messagere'],
  keeper: ['등지기, 파수꾼', 'gardien'],
  diver: ['잠수부', 'plongeur'],
  robot: ['로봇', 'robot'],
  knight: ['기사', 'chevalier'],
  warrior: ['전사, 검사', 'guerrier, guerriere'],
  archer: ['궁수', 'archere'],
  elf: ['엘프', 'elfe'],
  wizard: ['마법사', 'sorcier, magicien, mage'],
  witch: ['마녀', 'sorciere'],
  woman: ['여성, 여인', 'femme'],
  man: ['남성, 남자', 'homme'],
  boy: ['소년', 'garcon'],
  pirate: ['해적', 'pirate'],
  princess: ['공주', 'princesse'],
  portrait: ['초상, 전신', 'portrait'],
  creature: ['생물', 'creature'],
  monster: ['몬스터, 괴물', 'monstre'],
  enemy: ['적 캐릭터, 적군', 'ennemi'],
  boss: ['보스', 'boss'],
  golem: ['골렘', 'golem'],
  slime: ['슬라임', 'gelee, slime'],
  // things
  airship: ['비행선', 'dirigeable'],
  ship: ['함선, 범선, 돛단배', 'navire, bateau'],
  treasure: ['보물', 'tresor'],
  chest: ['상자', 'coffre'],
  gold: ['금화, 황금, 금빛', 'dore, doree'],
  coins: ['동전, 코인', 'monnaie'],
  sword: ['장검, 검을, 검이, 칼', 'epee'],
  shield: ['방패', 'bouclier'],
  axe: ['도끼', 'hache'],
  bow: ['활을, 활과, 화살', 'fleche'],
  staff: ['지팡이', 'baton'],
  helmet: ['투구, 헬멧', 'casque'],
  boots: ['장화, 부츠, 신발', 'botte'],
  ring: ['반지', 'anneau, bague'],
  amulet: ['목걸이, 부적', 'amulette, collier'],
  potion: ['물약, 포션', 'potion'],
  scroll: ['두루마리', 'parchemin'],
  book: ['마법서, 책', 'livre, grimoire'],
  key: ['열쇠', 'cle, clef'],
  gem: ['보석', 'gemme, joyau'],
  crystal: ['수정, 크리스탈', 'cristal'],
  lantern: ['랜턴, 등불', 'lanterne'],
  compass: ['나침반', 'boussole'],
  apple: ['사과', 'pomme'],
  food: ['음식', 'nourriture'],
  bomb: ['폭탄', 'bombe'],
  feather: ['깃털', 'plume'],
  heart: ['하트, 심장', 'coeur'],
  pickaxe: ['곡괭이', 'pioche'],
  stone: ['바위, 석재, 돌로', 'pierre'],
  wood: ['나무', 'bois'],
  paper: ['종이', 'papier'],
  // skills
  magic: ['마법', 'magie, magique'],
  heal: ['회복, 치유', 'soin, guerison'],
  poison: ['맹독, 독을, 독이, 독 ', 'poison'],
  meteor: ['운석, 메테오', 'meteore'],
  portal: ['포탈, 차원문', 'portail'],
  time: ['시간', 'temps'],
  slash: ['베기', 'taillade'],
  earth: ['대지, 지진', 'terre, seisme'],
  // movements
  walk: ['걷는, 걷기, 걸어', 'marche, marcher'],
  run: ['달리는, 달리기, 뛰는', 'courir'],
  jump: ['점프', 'saut, sauter'],
  attack: ['공격', 'attaque, attaquer'],
  idle: ['대기, 서 있는, 가만히', 'repos, attente'],
  // moods
  calm: ['잔잔, 평화, 고요', 'calme, paisible, doux, douce'],
  upbeat: [
    '경쾌, 신나, 밝은, 즐거, 축제, 발랄',
    'joyeux, joyeuse, entrainant, entrainante, festif, festive, gai, gaie',
  ],
  epic: ['웅장, 장엄, 서사', 'epique, heroique, grandiose'],
  victory: ['승리, 성공, 업적', 'victoire, reussite, succes'],
  tense: ['긴장, 잠입, 위험', 'tendu, tendue, furtif, furtive, inquietant, inquietante'],
  combat: ['전투, 싸움, 전쟁, 추격, 액션', 'combat, bataille, guerre, poursuite'],
  melancholy: ['우울, 슬픈, 슬픔, 외로, 이별, 쓸쓸', 'triste, melancolie, melancolique, solitude, adieu'],
  mysterious: ['신비, 우주, 꿈속', 'mystere, mysterieux, mysterieuse, reve, espace'],
  horror: ['공포, 무서운, 유령, 악몽', 'horreur, effrayant, effrayante, hante, hantee, fantome'],
  retro: ['8비트, 레트로, 픽셀, 오락실', 'retro'],
  // noises
  button: ['버튼, 클릭', 'bouton, clic'],
  footsteps: ['발소리, 발걸음, 걷는 소리', 'pas'],
  reward: ['획득, 보상', 'recompense, piece'],
  'level-up': ['레벨업, 레벨 업, 강화, 파워업', 'niveau'],
  defeat: ['패배, 실패, 게임 오버, 죽는', 'defaite, echec, mort'],
  laser: ['레이저, 광선', 'laser, rayon'],
  explosion: ['폭발, 펑', 'explosion, detonation'],
  thunder: ['천둥, 폭풍', 'tonnerre, orage'],
  gun: ['총소리, 총을, 권총, 대포', 'fusil, pistolet, canon'],
  door: ['문이, 문을, 문 여는, 문 닫, 삐걱', 'porte'],
  hit: ['타격, 주먹, 충격, 피격, 때리', 'coup, choc'],
  rain: ['빗소리, 빗속, 비 오는', 'pluie'],
  splash: ['물소리, 첨벙', 'eclaboussure, vague, bulle'],
  roar: ['포효, 으르렁, 드래곤', 'rugissement, grognement'],
  alarm: ['경보, 경고, 사이렌', 'alarme, sirene, alerte'],
  engine: ['엔진, 기계, 자동차', 'moteur, machine, voiture'],
  heartbeat: ['두근', 'battement, battements'],
};

const lower = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .normalize('NFC');

/** The same for one and for many. */
const stem = (word: string) => (word.length > 3 ? word.replace(/[sx]$/, '') : word);

const latinWords = (text: string) => lower(text).match(/[a-z\d]+(?:-[a-z\d]+)*/g) ?? [];

const foreign = Object.entries(translations).map(([english, [korean, french]]) => ({
  english: stem(english),
  korean: korean.split(', '),
  french: french.split(', ').map(stem),
}));

/** "No characters" */
const ruledOut = /\b(no|without|sans)\s+[\p{L}-]+|\S+\s+없(이|는)/giu;

/** What a text speaks of; ask it with `wordIn`. */
export function wordsOf(prompt: string): ReadonlySet<string> {
  const text = prompt.replace(ruledOut, ' ');
  const written = latinWords(text);
  // "Level up" is "level-up", too.
  const pairs = written.slice(1).map((word, index) => `${written[index]}-${word}`);
  const words = new Set([...written, ...written.flatMap((word) => word.split('-')), ...pairs].map(stem));
  for (const { english, korean, french } of foreign) {
    if (korean.some((word) => text.includes(word)) || french.some((word) => words.has(word))) words.add(english);
  }
  return words;
}

export const wordIn = (words: ReadonlySet<string>, english: string): boolean => words.has(stem(english));
