// What the code agent says, in the language of the request. `{…}` are slots, filled by fillText.
import type { Language } from '../../language';

interface CodeWords {
  /** Joined to a sentence about a piece of code; `{names}` are code. */
  deeds: { changes: string; emits: string; calls: string; returns: string; nothing: string };
  and: string;
  /** What the engines call by themselves. */
  known: Record<'ready' | 'frame' | 'physics' | 'input' | 'draw', string>;
  whichFile: string;
  fileExists: string;
  newFile: string;
  replaceFile: string;
  other: string;
  usesActions: string;
  attach: string;
  commented: string;
  alreadyCommented: string;
  renamed: string;
  notFound: string;
  /** The folder has more files than the agent is told of. */
  seenInPart: string;
  taken: string;
  mended: string;
  mends: Record<'unused' | 'parameter' | 'type' | 'returns' | 'spelling', string>;
  nothingToMend: string;
  cannotMend: string;
  explains: string;
  usedBy: string;
  uses: string;
  remembers: string;
  nothingRemembered: string;
  askMode: string;
  unsure: string;
}

export const codeWords: Record<Language, CodeWords> = {
  en: {
    deeds: {
      changes: 'changes {names}',
      emits: 'emits {names}',
      calls: 'calls {names}',
      returns: 'returns {names}',
      nothing: 'does nothing that can be seen from outside',
    },
    and: ' and ',
    known: {
      ready: 'runs once, when everything is in place',
      frame: 'runs on every frame',
      physics: 'runs on every physics step',
      input: 'runs on every input',
      draw: 'draws',
    },
    whichFile: 'Which file do you mean?',
    fileExists: '{path} is there already. What should I do?',
    newFile: 'Write {path} beside it',
    replaceFile: 'Replace it',
    other: 'Other',
    usesActions: 'It listens to the actions of this project: {names}.',
    attach: 'Attach it to a node and press play.',
    commented: 'Comments added in {path}: {count}. Each says what its function does to the outside.',
    alreadyCommented: 'Every function in {path} has a comment already.',
    renamed: '`{from}` is now `{to}` everywhere (files: {files}, places: {count}).',
    notFound: 'I looked through the code for `{name}` and found it nowhere.',
    seenInPart: 'This folder is larger than what I get to see: I looked at {files} files of it.',
    taken:
      'There is a `{to}` in {path} already. Two things of one name would break the code, so I changed nothing. Tell me another name.',
    mended: 'I went through {path}:',
    mends: {
      unused: '`{name}` was never used and is gone (line {line})',
      parameter: '`{name}` is not used, and says so with its underscore now (line {line})',
      type: '`{name}` has its type now (line {line})',
      returns: '`{name}` says that it returns nothing (line {line})',
      spelling: '`{from}` was meant to be `{name}` (line {line})',
    },
    nothingToMend: 'I read {path} and found no unused variables, no missing types and no misspelt names.',
    cannotMend:
      'I can mend GDScript and C# so far, and {path} is neither. I can explain it, comment it or rename something in it.',
    explains: '`{name}` (line {line}) {deeds}.',
    usedBy: 'Used by {names}.',
    uses: 'It builds on {names}.',
    remembers: 'You asked "{question}", and I answered:',
    nothingRemembered: 'I find nothing about that in this conversation.',
    askMode: 'This is what I would change. Switch to Agent, and you can approve it file by file:',
    unsure:
      "I'm not sure what to change. I can write a script ({kinds}), comment a file, rename something everywhere, mend warnings, or explain a selection.",
  },
  ko: {
    deeds: {
      changes: '{names} 변경',
      emits: '{names} 신호 보냄',
      calls: '{names} 호출',
      returns: '{names} 반환',
      nothing: '밖에서 보이는 변화 없음',
    },
    and: ', ',
    known: {
      ready: '모든 준비가 끝나면 한 번 실행',
      frame: '매 프레임 실행',
      physics: '물리 단계마다 실행',
      input: '입력이 있을 때마다 실행',
      draw: '화면에 그림',
    },
    whichFile: '어느 파일을 말씀하시나요?',
    fileExists: '{path} 파일이 이미 있습니다. 어떻게 할까요?',
    newFile: '옆에 {path} 새로 쓰기',
    replaceFile: '기존 파일 바꾸기',
    other: '직접 입력',
    usesActions: '이 프로젝트의 입력 동작을 사용합니다: {names}.',
    attach: '노드에 붙이고 실행해 보세요.',
    commented: '{path}에 주석 {count}개를 달았습니다. 각 함수가 밖에 무엇을 하는지 적었습니다.',
    alreadyCommented: '{path}의 모든 함수에 이미 주석이 있습니다.',
    renamed: '`{from}`을(를) `{to}`(으)로 바꿨습니다. 파일 {files}개, {count}곳입니다.',
    notFound: '코드 전체에서 `{name}`을(를) 찾았지만 없습니다.',
    seenInPart: '폴더가 커서 전부 보지는 못했습니다. 파일 {files}개를 살펴보았습니다.',
    taken:
      '{path}에 `{to}`이(가) 이미 있습니다. 이름이 겹치면 코드가 깨지므로 아무것도 바꾸지 않았습니다. 다른 이름을 알려 주세요.',
    mended: '{path} 파일을 살펴보았습니다.',
    mends: {
      unused: '`{name}`은(는) 쓰이지 않아 지웠습니다 ({line}행)',
      parameter: '`{name}`은(는) 쓰이지 않는다는 뜻으로 밑줄을 붙였습니다 ({line}행)',
      type: '`{name}`에 타입을 적었습니다 ({line}행)',
      returns: '`{name}`에 반환값이 없음을 적었습니다 ({line}행)',
      spelling: '`{from}`을(를) `{name}`(으)로 고쳤습니다 ({line}행)',
    },
    nothingToMend: '{path}에서 쓰이지 않는 변수, 빠진 타입, 잘못 쓴 이름을 찾지 못했습니다.',
    cannotMend:
      '아직 GDScript와 C#만 고칠 수 있는데 {path}은(는) 둘 다 아닙니다. 설명하거나, 주석을 달거나, 이름을 바꿀 수는 있습니다.',
    explains: '`{name}` ({line}행): {deeds}.',
    usedBy: '{names}에서 사용합니다.',
    uses: '{names}을(를) 바탕으로 합니다.',
    remembers: '"{question}"라고 물으셨고, 이렇게 답했습니다.',
    nothingRemembered: '이 대화에서는 그에 대한 내용을 찾지 못했습니다.',
    askMode: '이렇게 바꾸겠습니다. 에이전트 모드로 바꾸면 파일별로 승인할 수 있습니다.',
    unsure:
      '무엇을 바꿀지 잘 모르겠습니다. 스크립트 작성({kinds}), 파일에 주석 달기, 전체 이름 바꾸기, 경고 고치기, 선택한 코드 설명을 할 수 있습니다.',
  },
  fr: {
    deeds: {
      changes: 'modifie {names}',
      emits: 'émet {names}',
      calls: 'appelle {names}',
      returns: 'renvoie {names}',
      nothing: 'ne fait rien de visible du dehors',
    },
    and: ' et ',
    known: {
      ready: 's’exécute une fois, quand tout est en place',
      frame: 's’exécute à chaque image',
      physics: 's’exécute à chaque pas physique',
      input: 's’exécute à chaque entrée',
      draw: 'dessine',
    },
    whichFile: 'De quel fichier s’agit-il ?',
    fileExists: '{path} existe déjà. Que dois-je faire ?',
    newFile: 'Écrire {path} à côté',
    replaceFile: 'Le remplacer',
    other: 'Autre',
    usesActions: 'Il écoute les actions de ce projet : {names}.',
    attach: 'Attachez-le à un nœud et lancez le jeu.',
    commented: 'Commentaires ajoutés dans {path} : {count}. Chacun dit ce que sa fonction change au dehors.',
    alreadyCommented: 'Toutes les fonctions de {path} sont déjà commentées.',
    renamed: '`{from}` s’appelle partout `{to}` (fichiers : {files}, endroits : {count}).',
    notFound: 'J’ai cherché `{name}` dans tout le code sans le trouver.',
    seenInPart: 'Ce dossier dépasse ce que je peux voir : j’en ai parcouru {files} fichiers.',
    taken:
      'Il y a déjà un `{to}` dans {path}. Deux choses du même nom casseraient le code, alors je n’ai rien changé. Donnez-moi un autre nom.',
    mended: 'J’ai parcouru {path} :',
    mends: {
      unused: '`{name}` ne servait jamais et a disparu (ligne {line})',
      parameter: '`{name}` ne sert pas, et son tiret bas le dit maintenant (ligne {line})',
      type: '`{name}` a maintenant son type (ligne {line})',
      returns: '`{name}` dit qu’elle ne renvoie rien (ligne {line})',
      spelling: '`{from}` devait être `{name}` (ligne {line})',
    },
    nothingToMend: 'J’ai lu {path} sans trouver de variable inutile, de type manquant ni de nom mal écrit.',
    cannotMend:
      'Je sais corriger GDScript et C#, et {path} n’est ni l’un ni l’autre. Je peux l’expliquer, le commenter ou y renommer quelque chose.',
    explains: '`{name}` (ligne {line}) {deeds}.',
    usedBy: 'Utilisé par {names}.',
    uses: 'S’appuie sur {names}.',
    remembers: 'Vous avez demandé « {question} », et j’ai répondu :',
    nothingRemembered: 'Je ne trouve rien à ce sujet dans cette conversation.',
    askMode: 'Voici ce que je changerais. Passez en mode Agent pour l’approuver fichier par fichier :',
    unsure:
      'Je ne sais pas bien quoi changer. Je peux écrire un script ({kinds}), commenter un fichier, renommer quelque chose partout, corriger des avertissements ou expliquer une sélection.',
  },
};
