// Finds what a prompt speaks of: its nouns with the words that belong to them, in the order of the text.
import type { Language } from '../../language';
import { wordsOf } from './words/words';

const MOST_WORDS = 3;

const english = new Set(
  `a an and any are does did how as at be by for from game games get has have i in into is it its let like make me my new no not of on
  one or our out over own player players please she he some so that the their them then there they this those to two up us
  very want was we what when where which while who whose why will with would you your about all also but can could
  create design plan idea write document called named should only must need needs just each every other another more most
  between through without during after before until than same kind set around under against across
  run running runs play playing plays build building builds fight fighting fights explore exploring explores save saving saves
  find finding finds collect collecting collects solve solving solves escape escaping trade trading trades deliver delivering
  delivers plant planting grow growing grows cook cooking cooks sell selling sells defend defending climb climbing climbs jump
  jumping jumps talk talking become becomes becoming drive driving fly flying sail sailing hunt hunting hide hiding pay pays
  paying move moving moves take taking takes give gives giving use using uses keep keeping live living lives work working die
  dies dying open opening start starting help helping helps learn learning change changes changing go going goes come comes
  tell telling haul hauling race racing raise raising manage managing survive surviving lose losing win winning bake baking
  write writes writing make making makes made lost little small big short long good first last simple fun cool nice cozy cosy funny dark casual
  hello hi hey thanks shorter longer riskier easier harder better again try retry continue bend bends bending apart drift drifts chase chased chasing never ever always once twice again back away ten twenty
  thirty five four six minute minutes hour hours time times day days run sent send sends pet pets throw catch steal stealing
  action adventure puzzle platformer rpg roguelike horror strategy simulation simulator story mobile pc console
  multiplayer co-op coop single-player online 2d 3d pixel art style
  gdd question questions please just now ahead`.split(/\s+/),
);

const french = new Set(
  `a à au aux avec ce ces cette c d dans de des du elle en est et être il ils j je jeu jeux joueur joueurs l la le les leur
  leurs lui m ma mais me mes moi mon n ne nous on ou où par pas plus pour qu que qui s sa sans se ses si son sont sous sur
  t te toi ton tu un une veux voudrais vous y comme tout tous toute toutes faire fais fait crée créer idée document
  conception petit petite grand grande dont entre chaque quand avant après deux trois puis aussi doit peut
  tient tenir gère gérer joue jouer incarne explore explorer construit construire combat combattre cherche chercher trouve
  trouver vend vendre cuisine cuisiner livre livrer voyage voyager sauve sauver fuit fuir résout résoudre paie paient payer
  bonjour salut merci court courte long longue facile risqué difficile mieux jamais toujours minutes minute heure heures jour jours fois dix
  gdd game design question questions vas-y commence fais-le fais-moi écris écris-moi crée-moi rédige rédige-moi maintenant plaît
  aventure action énigmes plateforme rpg horreur stratégie simulation ambiance style mobile`.split(/\s+/),
);

/** Words that join two nouns into one thing, as in "boulangerie de nuit". */
const joins = new Set(['de', 'd', 'du', 'des', 'à']);

const korean = new Set(
  '게임 게임을 게임이야 만들어 만들어줘 써 써줘 질문 없이 말고 바로 이제 그냥 안녕 사이 떠 있 밤마다 날마다 기획 기획서 문서 플레이어 플레이 주인공 장르 하나 그 이 저 수 것 등 및 한 두 세 더 좀 새 새로운 작은 큰 귀여운 어두운 재미있는 간단한 모바일 힐링 공포 퍼즐 액션 어드벤처 시뮬레이션 전략 로그라이크 서바이벌 레이싱 플랫포머 카드게임 경영 만들기 대한 위한 통해 함께 서로 매일 모든 다른'.split(
    ' ',
  ),
);
/** Nouns that look as if they ended in a particle or a verb's ending. */
const wholeKorean =
  /^(고양이|호랑이|원숭이|어린이|떡볶이|놀이|종이|아이|난쟁이|달팽이|지렁이|거북이|마을|가을|노을|미로|도로|바다|판다|사다리|가게|무게|항해|상인|주인|노인|여인|사진|창고|지도|파도|포도|기도|나이|사이|요리|도시|우주|가로수|피로|다리)/;
/** Nouns of one syllable; other single syllables are what is left of a verb. */
const shortKorean = /^[섬빵밤용숲별달배꿈탑성칼책꽃적산강불얼말새벌곰개눈비돌집방문길빛차]$/;
const koreanParticle =
  /(에서|에게서|에게|한테|으로|까지|부터|처럼|이랑|들을|들이|들의|들과|들에게|들은|들|을|를|의|와|과|도|만|에|가|로|이)$/;
const koreanVerb =
  /(는|은|던|고|며|면서|아서|어서|려고|하여|해서|해줘|주세요|싶어|싶다|합니다|입니다|이다|한다|된다|어요|아요|예요|이야|운|한|진|린|긴|된|할|될|인|게|줘|해|다|요)$/;

function koreanPhrases(text: string): string[] {
  const phrases: string[] = [];
  /** Nouns that belong to the next one: "유령 호텔", "밤의 빵집". */
  let before: string[] = [];
  const end = () => {
    if (before.length > 0) phrases.push(before.join(' ').replace(/의$/, ''));
    before = [];
  };
  for (const token of text.split(/[^\p{L}\p{N}]+/u)) {
    const whole = wholeKorean.exec(token)?.[0];
    const stem = whole ?? token.replace(koreanParticle, '');
    const isNoun = whole !== undefined || stem !== token || !koreanVerb.test(token);
    const isLeftover = stem.length < 2 && !shortKorean.test(stem);
    if (!isNoun || isLeftover || korean.has(stem) || korean.has(token) || token.startsWith('게임')) {
      end();
      continue;
    }
    const isOwner = token === `${stem}의`;
    before.push(isOwner ? token : stem);
    if (!isOwner && stem !== token) end();
  }
  end();
  return phrases;
}

function spacedPhrases(text: string, skipped: Set<string>, joining: Set<string>): string[] {
  const phrases: string[] = [];
  let words: string[] = [];
  let joint: string | null = null;
  const end = () => {
    const phrase = words.slice(-MOST_WORDS).join(' ');
    if (phrase && !/^\S+(?:ed|ing)$/.test(phrase)) phrases.push(phrase); // "chased", "skating

    words = [];
    joint = null;
  };
  for (const [token] of text.matchAll(/[\p{L}\p{N}]+(?:-[\p{L}\p{N}]+)*|['’]|[^\p{L}\p{N}\s]/gu)) {
    const word = token.toLowerCase();
    if (/^['’]$/.test(token)) continue;
    if (words.length > 0 && joint === null && joining.has(word)) joint = word === 'd' ? 'd’' : `${word} `;
    else if (!/^\p{L}/u.test(token) || skipped.has(word) || word.length < 3) end();
    else if (joint === null) words.push(word);
    else {
      words = [`${words.join(' ')} ${joint}${word}`];
      joint = null;
    }
  }
  end();
  return phrases;
}

export function findPhrases(text: string, language: Language): string[] {
  const found =
    language === 'ko'
      ? koreanPhrases(text)
      : spacedPhrases(text, language === 'fr' ? french : english, language === 'fr' ? joins : new Set());
  // "Cards" and "card", "floating islands" and "islands" are one thing each.
  const { singular } = wordsOf(language);
  const parts = (phrase: string) => phrase.split(' ').map(singular);
  return found.filter((phrase, index) =>
    found.every((other, at) => {
      if (at === index || !parts(phrase).every((part) => parts(other).includes(part))) return true;
      const same = parts(phrase).length === parts(other).length;
      return same && (phrase.length > other.length || (phrase.length === other.length && index < at));
    }),
  );
}
