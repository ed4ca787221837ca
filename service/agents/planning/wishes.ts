// What somebody wants of a document that is already there. One message may hold several wishes.
import type { Language } from '../../language';
import { oneLine } from '../fillText';

/**
 * What one piece of a message comes to. readWishes() gives exactly one for each piece, and a piece
 * that fits nothing else becomes a note, so no request is silently dropped.
 */
export type Wish =
  /** `from` null: the game itself. */
  | { kind: 'rename'; from: string | null; to: string }
  | { kind: 'shorter' | 'longer' | 'riskier' | 'gentler' | 'thanks' }
  /** `name` is what the new thing is to be called. */
  | { kind: 'add'; what: string; name?: string; count: number }
  | { kind: 'remove'; what: string }
  | { kind: 'document'; about: string }
  | { kind: 'question' | 'note'; text: string };

/**
 * The patterns must stay without the g flag: they are used again and again with test() and exec(),
 * which would otherwise go on from the last match. `between` may have no capturing groups either,
 * because split() would put what they catch among the pieces.
 */
interface Patterns {
  /** Where one wish ends and the next begins. */
  between: RegExp;
  /**
   * Tried before `add`, which would also take "add a document about the boss".
   */
  document: RegExp;
  /** Finds `about` in a wish for a document. */
  about: RegExp;
  /**
   * Must be tried before `rename`, which would read "rename the game to Ember Isles" as a thing
   * called "game".
   */
  renameGame: RegExp;
  /**
   * A second way of saying it puts its parts into `from2` and `to2`, which readOne() reads when
   * `from` and `to` are empty.
   */
  rename: RegExp;
  remove: RegExp;
  /**
   * `what` has to be caught whenever the pattern fits; `count` may be missing.
   */
  add: RegExp;
  /**
   * Comes before `remove`, because "cut it down" would otherwise remove something called "it
   * down".
   */
  shorter: RegExp;
  longer: RegExp;
  /**
   * Comes after `add`, so that "add a dangerous cave" adds a cave and doesn't make the whole game
   * riskier. The same holds for `gentler`.
   */
  riskier: RegExp;
  gentler: RegExp;
  /** A wish in the form of a question. */
  polite: RegExp;
  /**
   * Only reached by what `polite` has not unwrapped.
   */
  question: RegExp;
  /**
   * Allows only a few characters after the word of thanks, so that a longer message goes on to the
   * other patterns.
   */
  thanks: RegExp;
  /** "a boss called Vesper". */
  called: RegExp;
  /**
   * Number words to numbers. Digits and articles are not listed; readOne() deals with them.
   */
  several: Record<string, number>;
}

/**
 * The pattern for `rename` in English and French has no i flag and spells out both cases of the
 * verb instead, because with i and u together \p{Lu} would fit small letters too. The capital is
 * what tells "call the fox Ember" from "call the fox back". In `between`, a comma or "and" divides
 * only before a verb of command: "add a fox and a bear" stays one wish, "add a boss, and rename
 * the fox to Ember" becomes two.
 */
const patterns: Record<Language, Patterns> = {
  en: {
    between:
      /[;\n]+|[.!]\s+|(?:,\s*(?:(?:and|then|also)\s+)*|\s+(?:(?:and|then|also)\s+)+)(?=(?:add|include|rename|call|remove|delete|drop|replace|make|write|shorten|expand)\b)/i,
    document:
      /\b(?:another|second|new|separate|extra|own)\s+(?:design\s+)?(?:document|doc)\b|\b(?:write|create|make|add|start)\s+(?:me\s+)?a\s+(?:design\s+)?(?:document|doc)\b/i,
    about: /\b(?:documents?|docs?)\s+(?:about|for|on|covering|with)\s+(?:the\s+|all\s+)*(?<what>.+)/i,
    renameGame:
      /^(?:please\s+)?(?:(?:re)?name|call|title)\s+(?:it|the game|this)\s+(?:to\s+|as\s+)?(?<to>.+)|\b(?:title|name)\s+(?:of the game\s+)?(?:to|should be|is now)\s+(?<to2>.+)/i,
    rename:
      /\b(?:[Rr]ename|[Rr]eplace|[Cc]hange)\s+(?:the\s+)?(?<from>.+?)\s+(?:to|with|by|into)\s+(?<to>.+)|\b[Cc]all\s+(?:the\s+)?(?<from2>.+?)\s+(?<to2>["“]?\p{Lu}.+)/u,
    remove:
      /\b(?:remove|delete|drop|leave out|take out|get rid of|cut)\s+(?:the\s+)?(?:section\s+(?:about|on)\s+)?(?<what>.+)/i,
    add: /\b(?:add|include|introduce|insert|put in|give (?:it|us|me)|i(?:'d| would)? (?:want|like)|we need|write)\s+(?:(?<count>an?|some|one|two|three|four|five|\d|more|another)\s+)?(?:more\s+|new\s+)?(?:(?:section|chapter|part|paragraph)\s+(?:about|on|for|with)\s+)?(?:the\s+)?(?<what>.+)/i,
    shorter: /\b(?:short(?:er|en)?|brief(?:er)?|trim|condense|too long|less text|cut it down)\b/i,
    longer: /\b(?:more details?|in (?:more )?detail|longer|elaborate|expand|too short)\b/i,
    riskier: /\b(?:risk(?:y|ier)?|hard(?:er)?|danger(?:ous)?|tense|difficult|challenging|brutal)\b/i,
    gentler: /\b(?:eas(?:y|ier)|gentl(?:e|er)|kinder|relax(?:ed|ing)|co[sz]ier|calmer|softer|forgiving)\b/i,
    polite: /^(?:can|could|would|will) you (?:please )?(?<wish>.+?)\?*$/i,
    question: /\?\s*$/,
    thanks: /^(?:thanks?(?: you| a lot)?|great|perfect|nice|good|love it|looks good|ok(?:ay)?)\b.{0,20}$/i,
    called: /^(?<what>.+?)\s+(?:called|named)\s+(?<name>.+)$/i,
    several: { one: 1, two: 2, three: 3, four: 4, five: 5, some: 3, more: 3 },
  },
  ko: {
    between: /[;\n]+|[.!]\s+|\s*그리고\s+|(?<=(?:추가|삭제|변경)하고|(?:넣|바꾸|빼|지우|줄이)고)\s+/,
    document:
      /(?:새|다른|별도의?|두\s?번째|추가)\s*(?:기획\s*)?문서|문서(?:를|로)?\s*(?:하나\s*)?(?:더|따로|만들|새로|분리|작성)/,
    about:
      /(?<what>.+?)(?:에\s*대한|에\s*관한|을|를|용|의|만)\s*(?:새로운|새|다른|별도의?|두\s?번째|추가|따로)?\s*(?:기획\s*)?문서/,
    renameGame:
      /^(?:게임\s*)?(?:이름|제목)(?:을|은|를)?\s*(?<to>.+?)(?:으로|로|이라고|라고)\s*(?:바꿔|변경|고쳐|해|지어)/,
    rename:
      /(?<from>.+?)(?:의\s*이름을|을|를|은|는)\s*(?<to>.+?)(?:으로|로|이라고|라고)\s*(?:이름을\s*)?(?:바꿔|바꾸|변경|고쳐|불러)/,
    remove: /(?<what>.+?)(?:을|를|은|는|도)?\s*(?:항목을?\s*)?(?:빼|삭제|없애|지워|지우)/,
    add: /(?<what>.+?)(?:(?:을|를)?\s*(?<count>하나|둘|두|세|네|다섯|\d)\s*(?:개|명|마리|가지|곳)?)?(?:에\s*대한\s*(?:섹션|항목|내용|부분))?(?:을|를|도)?\s*(?:더\s*)?(?:추가|넣어|넣고|더해|만들어|써\s?줘)/,
    shorter: /짧게|줄여|줄이|간결|간단하게|요약/,
    longer: /자세|더 길게|구체적/,
    riskier: /위험|어렵게|난이도.*(?:높|올)|긴장감|빡세/,
    gentler: /쉽게|난이도.*낮|편안|느긋|부드럽|너그럽/,
    polite: /^(?<wish>.+?)\s?(?:줄래요?|줄\s?수\s?있(?:나요|어요?|을까요?)|주시겠어요)\s*\?*$/,
    question: /\?\s*$|(?:나요|까요|인가요|뭐야|뭔가요)[.\s]*$/,
    thanks: /^(?:고마워|고맙|감사|좋아|좋네|완벽|최고|네|응).{0,12}$/,
    called: /^(?<name>.+?)(?:이라는|라는)\s*(?:이름의\s*)?(?<what>.+)$/,
    several: { 하나: 1, 둘: 2, 두: 2, 세: 3, 네: 4, 다섯: 5 },
  },
  fr: {
    between:
      /[;\n]+|[.!]\s+|(?:,\s*(?:(?:et|puis)\s+)*|\s+(?:(?:et|puis)\s+)+)(?=(?:ajoute|renomme|appelle|supprime|enlève|retire|remplace|rends|fais|écris|raccourcis)\p{L}*)/iu,
    document: /(?:autre|second|deuxième|nouveau|séparé)\s+document|document\s+(?:séparé|à part|sur|pour)/i,
    about:
      /document(?:\s+(?:séparé|à part))?\s+(?:sur|pour|à propos de|consacré à)\s*(?:les?\s+|la\s+|l['’])?(?<what>.+)/i,
    renameGame:
      /^(?:appelle|nomme|renomme)(?:-le|-la|\s+le jeu|\s+ça)\s+(?:en\s+)?(?<to>.+)|\b(?:titre|nom)\s+(?:devient|doit être|est)\s+(?<to2>.+)/i,
    rename:
      /(?:[Rr]enomme|[Rr]emplace|[Cc]hange)\p{L}*\s+(?:les?\s+|la\s+|l['’])?(?<from>.+?)\s+(?:en|par)\s+(?<to>.+)|[Aa]ppelle\p{L}*\s+(?:les?\s+|la\s+|l['’])?(?<from2>.+?)\s+(?<to2>[«"]?\s*\p{Lu}.+)/u,
    remove:
      /(?:supprime|enlève|retire|ôte)\p{L}*\s+(?:les?\s+|la\s+|l['’])?(?:section\s+sur\s+(?:les?\s+|la\s+|l['’])?)?(?<what>.+)/iu,
    add: /(?:ajoute|inclus|insère|introdui|mets|il faut|je veux|je voudrais)\p{L}*\s+(?:(?<count>une?|des|deux|trois|quatre|cinq|\d)\s+)?(?:autres?\s+|nouve\p{L}+\s+)?(?:section\s+(?:sur|pour)\s+)?(?:les?\s+|la\s+|l['’])?(?<what>.+)/iu,
    shorter: /plus court|raccourci|abrège|condense|trop long|plus bref/i,
    longer: /plus de détails?|plus détaillé|plus long|développe|trop court/i,
    riskier: /risqu|plus dur|difficile|danger|plus tendu/i,
    gentler: /plus facile|plus doux|plus calme|détendu|plus gentil|indulgent/i,
    polite: /^(?:peux-tu|pouvez-vous|tu peux|pourrais-tu) (?<wish>.+?)\s*\?*$/i,
    question: /\?\s*$/,
    thanks: /^(?:merci|parfait|super|génial|bien|d['’]accord|ok)(?!\p{L}).{0,20}$/iu,
    called: /^(?<what>.+?)\s+(?:appelée?|nommée?)\s+(?<name>.+)$/i,
    several: { deux: 2, trois: 3, quatre: 4, cinq: 5, des: 3 },
  },
};

/** Without quotation marks and what people add at the end. */
const bare = (text: string) =>
  oneLine(text)
    .replace(/\s*(?:,?\s*please|,?\s*s['’]il (?:te|vous) plaît|해\s?줘|주세요)?[\s.!]*$/i, '')
    .replace(/^["“”'«「\s]+|["“”'»」\s]+$/g, '');

/**
 * Tries the patterns from the narrow to the wide, and the first that fits decides. The order is
 * part of the meaning, since many sentences fit several of them. The parts it returns may be
 * empty; readWishes() looks after that.
 */
function readOne(written: string, language: Language): Wish {
  const known = patterns[language];
  // "Could you add a boss?" becomes "add a boss". Without this step the question mark would turn
  // the request into a question.
  const text = known.polite.exec(written)?.groups?.wish ?? written;
  const groups = (pattern: RegExp) => pattern.exec(text)?.groups;
  // Takes the plain group, then the one with a 2 behind it. An empty string means that neither
  // caught anything.
  const either = (found: Record<string, string | undefined>, name: string) =>
    bare(found[name] ?? found[`${name}2`] ?? '');

  if (known.thanks.test(text)) return { kind: 'thanks' };
  // `about` may stay empty, since a document can be asked for without a subject.
  if (known.document.test(text)) return { kind: 'document', about: bare(groups(known.about)?.what ?? '') };
  // Stands before the commands, so that "Should we remove the boss?" is answered and removes
  // nothing.
  if (known.question.test(text)) return { kind: 'question', text };
  const title = groups(known.renameGame);
  // null and not a name: the title of the game changes, not something in it.
  if (title) return { kind: 'rename', from: null, to: either(title, 'to') };
  const renamed = groups(known.rename);
  if (renamed) return { kind: 'rename', from: either(renamed, 'from'), to: either(renamed, 'to') };
  for (const kind of ['shorter', 'longer'] as const) if (known[kind].test(text)) return { kind };
  const removed = groups(known.remove);
  if (removed) return { kind: 'remove', what: bare(removed.what!) };
  const added = groups(known.add);
  if (added) {
    const what = bare(added.what!);
    // From "add a boss called Vesper" the pattern has left "boss called Vesper", which is divided
    // into "boss" and "Vesper" here.
    const called = known.called.exec(what)?.groups;
    // "three" is found in the list and gives 3; "4" is not, and becomes a number. "a", "another",
    // a missing count and 0 all end at 1, because NaN and 0 are falsy.
    const count = known.several[added.count?.toLowerCase() ?? ''] ?? (Number(added.count) || 1);
    return called ? { kind: 'add', what: called.what!, name: bare(called.name!), count } : { kind: 'add', what, count };
  }
  // Only now, when no thing to add or remove was named, does a word like "harder" speak of the
  // game as a whole.
  for (const kind of ['riskier', 'gentler'] as const) if (known[kind].test(text)) return { kind };
  // Keeps the text without the polite frame around it.
  return { kind: 'note', text: oneLine(text) };
}

/**
 * Greetings and fillers at the beginning, also several in a row: "Okay, please add a boss" becomes
 * "add a boss". A letter has to follow, so a lone "ok" is left whole and can still be read as
 * thanks.
 */
const opening =
  /^(?:(?:please|hi|hello|hey|okay|ok|now|so|bonjour|salut|alors|maintenant|안녕하세요|좋아요|네)(?!\p{L})[,!. ]*)+(?=\p{L})/iu;

/**
 * Takes off the opening, divides the message into pieces and reads each by itself. The wishes keep
 * the order of the message, which planner.ts relies on when one builds on another. A message
 * without a letter or digit gives an empty list.
 */
export function readWishes(text: string, language: Language): Wish[] {
  // Dividing can leave empty pieces or bare punctuation, which the filter drops before they become
  // notes.
  const pieces = text
    .replace(opening, '')
    .split(patterns[language].between)
    .filter((piece) => /[\p{L}\p{N}]/u.test(piece));
  return pieces.map((piece) => {
    const wish = readOne(piece.trim(), language);
    // An empty part shows that a pattern fitted but caught nothing of use: "remove please" leaves
    // no thing to remove. The whole piece then becomes a note. A document is the exception,
    // because its subject may be left open.
    const isWhole = Object.values(wish).every((part) => part !== '');
    return isWhole || wish.kind === 'document' ? wish : { kind: 'note', text: oneLine(piece) };
  });
}
