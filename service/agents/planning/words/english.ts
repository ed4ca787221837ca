/*
 * Holds the English vocabulary as plain data, with three small functions for word forms at the
 * end. One part recognises: the patterns under `signs` and `said` find genres, themes, kinds,
 * choices and topics in what somebody has typed. The other part supplies the phrases for
 * questions, documents and replies. Names in braces are slots that get their value when a phrase
 * is used, and a capital letter in a slot, as in {Trouble}, marks one that begins a sentence. A
 * phrase may only use slots that its caller fills.
 */
import type { Words } from './words';

/**
 * Pairs are a label and the words that go on from it, so both must read as one. The options of a
 * choice must also read on from the name of the rule, as in "One sitting" and "takes ten minutes".
 * The signs of genres and themes carry the g flag to find every match; those of kinds and topics
 * must not, since test() would then remember its place. `plain` has a pattern that never fits, so
 * it can only be a fallback. Signs of kinds look at the end in the singular: "ghost ship" is a
 * thing, not a being.
 */
export const english: Words = {
  genres: {
    voyage: {
      signs:
        /\b(explor\w*|sail\w*|voyage|journey|trad(e|ing|er)\w*|deliver\w*|haul\w*|cargo|\w*ships?|travel\w*|expedition|pilot\w*|map|adventure)\b/gi,
      hook: 'Every trip changes the map, and the way home is never the way out.',
      loop: [
        ['Choose', 'what to reach next among the {words}, with half of what you would like to know.'],
        ['Load', 'for the trip. What stays behind is the real decision.'],
        ['Cross', 'by hand, with an eye on {trouble}.'],
        ['Spend', 'what the trip paid on getting one step further.'],
      ],
      rules: [
        ['Distance', 'is counted in supplies, not in minutes. A short trip can cost more than a long one.'],
        ['The map', 'fills in only where the player has been, and grows old where nobody returns.'],
      ],
      ask: 'What makes a crossing dangerous?',
      open: ['Can two captains share one trip?', 'What is there to do while nothing happens on the way?'],
    },
    tend: {
      signs:
        /\b(shop|store|baker\w*|caf[eé]|restaurant|cook\w*|farm\w*|garden\w*|grow\w*|plant\w*|co[sz]y|manag\w*|inn|hotel|customers?|guests?|decorat\w*|craft\w*)\b/gi,
      hook: 'Each day is small enough to finish and ends with a reason to open again.',
      loop: [
        ['Open', 'the day with whatever yesterday has left.'],
        ['Look after', 'the {words}, in the order that seems right to you.'],
        ['Cope', 'with {trouble} before the evening pays for it.'],
        ['Invest', 'what came in: more room, better tools, a kinder tomorrow.'],
      ],
      rules: [
        ['Time', 'passes when the player acts, never while they think.'],
        ['Regulars', 'remember what they were given, and come back with wishes of their own.'],
      ],
      ask: 'What can spoil a good day?',
      open: ['How many days until the first big change?', 'What is there for players who only want to decorate?'],
      lists: ['guests', 'being'],
    },
    fight: {
      signs:
        /\b(fight\w*|battle\w*|combat|rpg|rogue\w*|dungeons?|monsters?|boss(es)?|enem(y|ies)|swords?|knights?|heroe?s?|cards?|deck\w*|hunt\w*|war\w*|slay\w*|shoot\w*)\b/gi,
      hook: 'No fight is won by numbers alone: whoever watches, wins.',
      loop: [
        ['Scout', 'what waits ahead, and what it is afraid of.'],
        ['Fight', 'with few moves that combine in many ways, in spite of {trouble}.'],
        ['Take', 'one reward out of three. The other two are gone.'],
        ['Grow', 'in the direction that the last fight has suggested.'],
      ],
      rules: [
        ['Every opponent', 'shows what comes next. Damage is always the price of a mistake.'],
        ['A way to play', 'is three choices deep, so that it can be changed within an hour.'],
      ],
      ask: 'What makes a fight hard to predict?',
      open: ['Does a lost run leave anything behind?', 'How long may one fight take before it drags?'],
      lists: ['enemies', 'being'],
    },
    jump: {
      signs: /\b(platform\w*|jump\w*|climb\w*|wall|parkour|side.?scroll\w*|runner|metroid\w*|levels?)\b/gi,
      hook: 'Moving feels good before there is anywhere to go.',
      loop: [
        ['Read', 'the room in one glance.'],
        ['Jump', 'early, late or twice. Each is right somewhere.'],
        ['Fall', 'because of {trouble}, and be back within a second.'],
        ['Return', 'to the {words} for {treasure}, faster and by another way.'],
      ],
      rules: [
        ['The jump', 'forgives: a moment after the edge still counts.'],
        ['One idea at a time', 'is taught, twisted once and let go.'],
      ],
      ask: 'What gets in the way of a perfect run?',
      open: ['Is there a way through for players with slow hands?', 'Which move comes late and changes everything?'],
      lists: ['levels', 'place'],
    },
    riddle: {
      signs:
        /\b(puzzl\w*|riddles?|myster\w*|detective|clues?|solv\w*|escape|secrets?|logic|investigat\w*|match\w*)\b/gi,
      hook: 'The answer is always in sight. Seeing it is the game.',
      loop: [
        ['Look', 'until something does not fit.'],
        ['Try', 'an idea. Trying costs nothing.'],
        ['Stumble', 'over {trouble}, and learn what the rule really says.'],
        ['Connect', 'what the {words} have taught into an answer that nobody has asked for.'],
      ],
      rules: [
        ['One rule', 'is added at a time, and none is ever taken back.'],
        ['Hints', 'point at a place, never at an answer.'],
      ],
      ask: 'What leads a clever player astray?',
      open: [
        'What happens to players who are stuck for ten minutes?',
        'Can the last riddle be solved in the first minute?',
      ],
      lists: ['rooms', 'place'],
    },
    defend: {
      signs:
        /\b(defen[cds]\w*|towers?|strateg\w*|build\w*|base|colon\w*|kingdom|cit(y|ies) build\w*|waves?|siege|tactic\w*|army|empire)\b/gi,
      hook: 'You are always one decision short of safe.',
      loop: [
        ['Build', 'where it would hurt least to lose it.'],
        ['Hold', 'against {trouble} with what stands.'],
        ['Repair', 'or let go. There is never enough {treasure} for both.'],
        ['Expand', 'towards the next of the {words}.'],
      ],
      rules: [
        ['Every building', 'does two things, one of them by accident.'],
        ['A warning', 'comes one round ahead, for everybody.'],
      ],
      ask: 'What wears the defences down?',
      open: ['Can a lost round be the better move?', 'How much may be seen without scrolling?'],
      lists: ['districts', 'place'],
    },
    dread: {
      signs:
        /\b(horror|scar(y|ed)|surviv\w*|zombies?|haunted|fear|dark(ness)?|hid(e|ing)|stealth|nightmare|creepy|abandoned)\b/gi,
      hook: 'What you hear is worse than what you see, until you see it.',
      loop: [
        ['Listen', 'before every door.'],
        ['Slip', 'past {trouble} with the light off.'],
        ['Gather', '{treasure}, never enough for a calm night.'],
        ['Return', 'to the one safe place, and make it a little safer.'],
      ],
      rules: [
        ['Light', 'shows and betrays at the same time.'],
        ['Sound', 'carries through walls, in both directions.'],
      ],
      ask: 'What does the player fear most?',
      open: [
        'How long can tension last before it tires?',
        'Is there a mode for players who want the story, not the fear?',
      ],
      lists: ['rooms', 'place'],
    },
    race: {
      signs: /\b(rac(e|es|ing|er)|cars?|kart\w*|drift\w*|speed|tracks?|driv\w*|bikes?|motor\w*|surf\w*|ski\w*)\b/gi,
      hook: 'The fastest line is the one that nobody has dared yet.',
      loop: [
        ['Learn', 'the {words}, one corner at a time.'],
        ['Push', 'until {trouble} push back.'],
        ['Recover', 'in one move. No race is lost at the first mistake.'],
        ['Tune', 'with {treasure}, for the opponent who was faster.'],
      ],
      rules: [
        ['Grip', 'is spent in corners and comes back on the straight.'],
        ['Rivals', 'make mistakes, the same ones as people.'],
      ],
      ask: 'What can turn a lead around?',
      open: ['Does the last one get help, and does anybody notice?', 'Is a race without rivals still fun?'],
      lists: ['tracks', 'place'],
    },
  },
  themes: {
    sky: {
      signs: /\b(sky|skies|clouds?|winds?|airships?|float\w*|fl(y|ying|ight)|birds?|wings?|balloons?)\b/gi,
      places: 'islands',
      epithets: ['Cinder', 'Drifting', 'Copper', 'Lantern', 'Hollow'],
      troubles: ['Downdrafts', 'Torn sails', 'Sky pirates', 'Empty coal bunkers'],
      treasures: ['brass', 'coal', 'rope'],
    },
    sea: {
      signs:
        /\b(seas?|oceans?|islands?|boats?|pirates?|fish\w*|waves|harbou?rs?|lighthouse|diving|submarine|mermaids?)\b/gi,
      places: 'harbours',
      epithets: ['Salt', 'Tidal', 'Coral', 'Gull', 'Sunken'],
      troubles: ['Banks of fog', 'Sudden storms', 'Hidden reefs', 'Strong currents'],
      treasures: ['amber', 'driftwood', 'salt'],
    },
    night: {
      signs:
        /\b(ghosts?|nights?|spirits?|memor(y|ies)|dreams?|moon\w*|witch\w*|magic\w*|spells?|vampires?|haunted|dead)\b/gi,
      places: 'houses',
      epithets: ['Pale', 'Whispering', 'Moonlit', 'Forgotten', 'Candlelit'],
      troubles: ['Broken promises', 'Short candles', 'Jealous spirits', 'Early mornings'],
      treasures: ['candle wax', 'silver', 'moonlight'],
    },
    forest: {
      signs:
        /\b(forests?|gardens?|animals?|farm\w*|plants?|trees?|nature|flowers?|mushrooms?|cats?|foxe?s?|bees?|village|wood(s|land)?)\b/gi,
      places: 'clearings',
      epithets: ['Mossy', 'Amber', 'Thorny', 'Hidden', 'Singing'],
      troubles: ['Late frosts', 'Greedy crows', 'Tangled roots', 'Dry weeks'],
      treasures: ['honey', 'resin', 'clay'],
    },
    space: {
      signs:
        /\b(space\w*|planets?|stars?|robots?|aliens?|galax(y|ies)|mars|moons|orbit\w*|rockets?|astronauts?|sci.?fi)\b/gi,
      places: 'planets',
      epithets: ['Orbital', 'Silent', 'Blue', 'Rusted', 'Distant'],
      troubles: ['Failing batteries', 'Solar storms', 'Lost signals', 'Runaway robots'],
      treasures: ['fuel', 'ice', 'copper'],
    },
    deep: {
      signs:
        /\b(caves?|dungeons?|mines?|mining|underground|dwar(f|ves)|tombs?|crypts?|ruins?|temple|labyrinth|maze|ore)\b/gi,
      places: 'caves',
      epithets: ['Sunless', 'Iron', 'Echoing', 'Flooded', 'Nameless'],
      troubles: ['Cave-ins', 'Pockets of bad air', 'Old traps', 'Steps in the dark'],
      treasures: ['ore', 'lamp oil', 'chalk'],
    },
    city: {
      signs:
        /\b(cit(y|ies)|streets?|neon|cyber\w*|school|office|trains?|crime|hack\w*|skat\w*|urban|subway|detective|graffiti)\b/gi,
      places: 'streets',
      epithets: ['Neon', 'Narrow', 'Rainy', 'Crowded', 'Midnight'],
      troubles: ['Closed roads', 'Nosy neighbours', 'Power cuts', 'Rivals with money'],
      treasures: ['small change', 'gossip', 'copper wire'],
    },
    kitchen: {
      signs:
        /\b(cook\w*|bak(e|es|ing|ery|er)|caf[eé]|restaurant|food|ramen|noodles?|bread|recipes?|kitchen|tea|coffee|sushi|cakes?)\b/gi,
      places: 'markets',
      epithets: ['Golden', 'Burnt', 'Spicy', 'Sunday', 'Secret'],
      troubles: ['Impatient guests', 'Empty shelves', 'Cold ovens', 'Rival cooks'],
      treasures: ['flour', 'sugar', 'saffron'],
    },
    plain: {
      signs: /(?!)/g,
      places: 'places',
      epithets: ['Old', 'Quiet', 'Crooked', 'Borrowed', 'Last'],
      troubles: ['Short deadlines', 'Narrow choices', 'Stubborn rivals', 'Strokes of bad luck'],
      treasures: ['iron', 'paper', 'goodwill'],
    },
  },
  kinds: {
    place: {
      signs:
        /(island|planet|world|level|cit(y|ie)|town|village|dungeon|room|harbou?r|port|station|castle|forest|district|street|garden|track|floor|cave|kingdom|region|tower|ruin|stop|temple)$/i,
      general: /./,
      names: ['Harbour', 'Terrace', 'Vault', 'Crossing', 'Garden', 'Stairs', 'Gate'],
      columns: ['Name', 'Known for', 'Trouble', 'Pays in'],
      traits: [
        'a market that opens once a week',
        'people who trust nobody twice',
        'a clock that runs backwards',
        'the only honest mechanic around',
        'songs that give directions',
        'a gate that closes early',
        'stairs that are never the same',
      ],
    },
    being: {
      signs:
        /(ghost|enem(y|ie)|monster|boss(e)?|hero(e)?|character|animal|robot|villager|customer|guest|crew|dragon|witch|cat|dog|fox|bird|alien|pirate|spirit|knight|rival|captain|zombie|people|friend|creature|student|god|demon|wizard|guard|bee)$/i,
      general: /(enemy|monster|boss|character|creature|rival|people)$/i,
      names: ['Warden', 'Moth', 'Hound', 'Twin', 'Collector', 'Choir', 'Giant'],
      columns: ['Name', 'Wants', 'Trouble', 'Leaves behind'],
      traits: [
        'to be asked, not told',
        'a name that was lost',
        'company on the way back',
        'to win, just once',
        'the last word',
        'a quiet corner',
        'what everybody else wants',
      ],
    },
    thing: {
      signs:
        /(item|weapon|card|spell|recipe|tool|ship|airship|potion|relic|vehicle|car|skill|bread|cake|puzzle|quest|building|machine|instrument|song|letter|parcel|memor(y|ie)|dish(e)?|potion|boat|train|book|toy|plant|flower)$/i,
      general: /(item|tool|skill|relic|weapon|quest)$/i,
      names: ['Lamp', 'Compass', 'Bell', 'Glove', 'Key', 'Mirror', 'Whistle'],
      columns: ['Name', 'Good for', 'Trouble', 'Costs'],
      traits: [
        'getting out of a corner',
        'seeing one step ahead',
        'turning a loss into a detour',
        'carrying twice as much',
        'being heard from afar',
        'taking back one mistake',
        'making a friend',
      ],
    },
  },
  choices: [
    {
      said: /permadeath|lose everything|no game over|can'?t (lose|die)/i,
      ask: 'What does a failure cost?',
      rule: 'Failure',
      options: [
        ['Time', 'costs the way back and nothing else. Whoever tries again knows more.'],
        ['What you carry', 'costs what is carried. It lies where it was lost, until somebody fetches it.'],
        ['A good name', 'costs trust: prices rise and doors close until it is earned back.'],
      ],
    },
    {
      said: /co-?op|multi-?player|together|friends|solo|single.?player|two players|online|alone/i,
      ask: 'Who plays?',
      rule: 'Company',
      options: [
        ['One person', 'comes from the characters. The game is written for one person and waits for them.'],
        ['Two on one screen', 'sits on the same sofa: two roles that need each other, one shared screen.'],
        ['Friends online', 'joins at any time and leaves at any time. Nobody loses progress by it.'],
      ],
    },
    {
      said: /\bminutes?\b|short sessions?|mobile|phone|casual/i,
      ask: 'How long is one sitting?',
      rule: 'One sitting',
      options: [
        ['Ten minutes', 'takes ten minutes: one decision, one result, saved by itself.'],
        ['Half an hour', 'takes half an hour, with a natural end that never comes as a surprise.'],
        ['A whole evening', 'takes an evening. Calm stretches are planned as carefully as the peaks.'],
      ],
    },
  ],
  troubleIs: [
    'announced a moment ahead, never a surprise',
    'worse the longer the player waits',
    'useful to those who have learned to read the signs',
    'rare, and remembered for it',
  ],
  pillarIs: [
    'on the screen in the first minute, and still changing in the last hour',
    'never just scenery, always something to use, to move or to lose',
    'scarce at first, at the heart of every plan later',
  ],
  hour: [
    ['0 to 5 min', 'No menu, no text: {first} comes first.'],
    ['5 to 20 min', 'The whole loop once, with nothing to lose. {Trouble} stay in the distance.'],
    ['20 to 40 min', '{Second} shows what the player cannot do yet.'],
    ['40 to 60 min', '{Trouble} in earnest for the first time, and {treasure} as a reason to come back.'],
  ],
  topics: {
    boss: {
      signs: /\bboss(es)?\b/i,
      heading: 'Boss: {name}',
      points: [
        ['Entrance', 'announced from the first hour on by {trouble}, seen late.'],
        ['Three phases', 'the first asks for what the player knows, the second forbids it, the third wants both.'],
        ['Weak spot', '{treasure}. Whoever has kept some has an easier time.'],
        ['Afterwards', '{name} is gone, and {first} has changed for good.'],
      ],
    },
    together: {
      signs: /\b(multi-?player|co-?op\w*|together|online|pvp)\b/i,
      heading: 'Playing together',
      points: [
        ['Roles', 'one leads, one reacts. They swap at every stop.'],
        ['Joining', 'takes one button and works in the middle of a session.'],
        ['Alone', 'everything can be reached, only by other means.'],
      ],
    },
    controls: {
      signs: /\b(controls?|input|gamepad|keyboard|buttons?)\b/i,
      heading: 'Controls',
      points: [
        ['One hand', 'is enough for everything that happens often.'],
        ['Gamepad and keyboard', 'can be swapped at any time. Every key can be chosen.'],
        ['Holding', 'is never required: each held button can be a switch instead.'],
      ],
    },
    story: {
      signs: /\b(stor(y|ies)|lore|plot|narrative|characters?|background)\b/i,
      heading: 'Story',
      points: [
        ['Beginning', 'somebody has left {first} and owes an explanation.'],
        ['Middle', 'everybody has a good reason, {trouble} too seem to have one.'],
        ['End', 'the player decides who keeps the {treasure}. There is no right answer.'],
      ],
    },
    economy: {
      signs: /\b(econom\w*|money|shop|prices?|trade|trading|currency|coins?)\b/i,
      heading: 'Economy',
      points: [
        ['Income', '{treasure}, in amounts that can be counted at a glance.'],
        ['Spending', 'always two good offers at once, and enough for one.'],
        ['Balance', 'prices follow what the player sells most, so that no trick works for long.'],
      ],
    },
    proof: {
      signs: /\b(tests?|metrics?|measure|playtests?)\b/i,
      heading: 'How we know that it works',
      points: [
        ['First minute', 'nine of ten testers do the right thing without reading.'],
        ['First failure', 'they say "my fault", not "unfair".'],
        ['Last minute', 'they ask for one more round.'],
      ],
    },
  },
  anyTopic: [
    ['Where', 'first seen with {first}, later everywhere.'],
    ['What it changes', 'a plan that worked so far meets {trouble} and needs a second thought.'],
    ['How players learn it', 'by seeing somebody else do it, then once without risk.'],
  ],
  riskier: [
    'Going further than planned',
    'doubles the reward and puts all of it at stake. The way back stays visible, so that nobody can call it unfair.',
  ],
  gentler: ['A safety net', 'catches the first mistake of every round. Players who never need it never see it.'],
  headings: {
    loop: 'Core loop',
    pillars: 'What it stands on',
    rules: 'Mechanics',
    troubles: 'What makes it hard',
    hour: 'The first hour',
    open: 'Open questions',
    references: 'References',
    order: 'Order of appearance',
  },
  howMany: 'How many {words} does the finished game need?',
  tableIntro: 'The {words} of the beginning. Each has a reason to come, and one to leave.',
  documentName: 'Game design',
  partOf: 'Belongs to the design of **{title}** and goes into detail where that one stops.',
  other: 'Other',
  says: {
    tellMore:
      'Tell me about the game: who is the player, and what do they do most of the time? One sentence is enough.',
    askOne: "One answer, and I'll write it down.",
    askTwo: "Two answers, and I'll write it down.",
    aim: 'Find out what {title} asks of its players',
    ready:
      'The first draft of **{title}** is ready. It covers the loop, the {words} and the first hour. Tell me what to change: a name, a new section, shorter, riskier.',
    newDocument: '**{what}** now has a document of its own.',
    changed: 'Done. {changes}.',
    unknown: 'I looked for "{what}" and found it nowhere in the document, so I left everything as it is.',
    thanks: 'Gladly. The document is here when the next idea comes.',
    quotes: 'That is what the document says under "{heading}":',
    noted: "The document doesn't say yet. I put it among the open questions, so that it isn't lost.",
  },
  changes: {
    draft: 'First draft',
    renamed: 'Renamed {from} to {to}',
    shorter: 'Shorter, only what a first reader needs',
    longer: 'More detail, and how we know that it works',
    section: 'New section: {what}',
    entries: 'New among the {words}: {what}',
    removed: '{What} taken out',
    riskier: 'Riskier, but never unfair',
    gentler: 'Gentler, with a safety net',
    note: 'Worked in: {what}',
    question: 'New open question',
  },
  joints: { flowing: ' ', label: ': ' },
  // "Salt" and "Harbour" give "Salt Harbour". It is a function because the order of the two words
  // belongs to the language. The result must not contain ": ", at which SectionWriter cuts
  // headings to find the names already taken.
  name: (epithet, noun) => `${epithet} ${noun}`,
  // Works on the ending alone, so a phrase changes in its last word. Words in -ss or -us, like
  // "compass", are left whole. The listed stems lose just the s, which makes "zombies" into
  // "zombie"; otherwise "cities" becomes "city", while "pies" with its four letters skips that
  // step and ends as "pie". The step for -es has to come before the one for -s, or "foxes" would
  // end as "foxe". A word that is already singular, like "island", comes back unchanged, which
  // renameInDesign() needs, because it doesn't know which form it was given.
  singular: (word) =>
    /(ss|us)$/i.test(word)
      ? word
      : /(zomb|cook|mov|pix|gen)ies$/i.test(word)
        ? word.slice(0, -1)
        : word
            .replace(/ies$/i, (ending) => (word.length > 4 ? 'y' : ending))
            .replace(/(ss|sh|ch|x|ro)es$/i, '$1')
            .replace(/s$/i, ''),
  // A single s at the end is taken for a plural and left alone. This has to be tested first, or
  // "islands" would get another ending from the test for -s below. A double s passes on, so "boss"
  // becomes "bosses". After a consonant y turns into -ies, as in "city" and "cities", but "day"
  // gives "days". "witch" and "fox" take -es, and the rest an s. renameInDesign() puts both names
  // through this function and through `singular`, so that "ghosts" becomes "lodgers" when "ghost"
  // becomes "lodger".
  plural: (word) =>
    /[^s]s$/i.test(word)
      ? word
      : /[^aeiou]y$/i.test(word)
        ? word.replace(/y$/i, 'ies')
        : /(s|sh|ch|x)$/i.test(word)
          ? `${word}es`
          : `${word}s`,
};
