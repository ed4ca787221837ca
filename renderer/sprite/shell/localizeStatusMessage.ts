type Translate = (text: string) => string;
type Sentence = (parts: string[], translate: Translate) => string;

/** Patterns of status messages with names and numbers in them. The first match counts. */
const patterns: readonly (readonly [english: RegExp, french: Sentence, korean: Sentence])[] = [
  [
    /^Loaded "(.*)" from history\.$/s,
    ([name]) => `« ${name} » chargé depuis l’historique.`,
    ([name]) => `기록에서 "${name}"을 불러왔습니다.`,
  ],
  [
    /^Loaded "(.*)" · (\d+) frames?$/s,
    ([name, n]) => `« ${name} » chargé · ${n} ${n === '1' ? 'image' : 'images'}`,
    ([name, n]) => `"${name}" 불러옴 · ${n}프레임`,
  ],
  [
    /^Restored local draft "(.*)"\.$/s,
    ([name]) => `Brouillon local « ${name} » restauré.`,
    ([name]) => `로컬 초안 "${name}"을 복원했습니다.`,
  ],
  [
    /^Restored incomplete local draft "(.*)"\.$/s,
    ([name]) => `Brouillon local « ${name} » restauré en partie : le reste est endommagé.`,
    ([name]) => `로컬 초안 "${name}"의 일부만 복원했습니다. 나머지는 손상되었습니다.`,
  ],
  [
    /^Aligned (\d+) frame\(s\) · (.*)$/s,
    ([n, text]) => `${n} image(s) alignée(s) · ${text}`,
    ([n, text]) => `${n}개 프레임 정렬 · ${text}`,
  ],
  [
    /^Baked offsets into (\d+) frame\(s\)$/,
    ([n]) => `Décalages appliqués à ${n} image(s)`,
    ([n]) => `${n}개 프레임에 오프셋을 적용했습니다`,
  ],
  [
    /^Selection scaled ×(.*) — press Enter to commit$/s,
    ([text]) => `Sélection redimensionnée ×${text} — Entrée pour valider`,
    ([text]) => `선택 영역을 ${text}배로 조절했습니다. Enter로 확정하세요`,
  ],
  [
    /^Selection rotated (.*)° — press Enter to commit$/s,
    ([text]) => `Sélection pivotée de ${text}° — Entrée pour valider`,
    ([text]) => `선택 영역을 ${text}° 회전했습니다. Enter로 확정하세요`,
  ],
  [/^Frame rotated (.*)°$/s, ([text]) => `Image pivotée de ${text}°`, ([text]) => `프레임을 ${text}° 회전했습니다`],
  [
    /^Frame scaled ×(.*)$/s,
    ([text]) => `Image redimensionnée ×${text}`,
    ([text]) => `프레임을 ${text}배로 조절했습니다`,
  ],
  [
    /^Region copied into (\d+) frame\(s\)$/,
    ([n]) => `Zone copiée dans ${n} image(s)`,
    ([n]) => `${n}개 프레임에 영역을 복사했습니다`,
  ],
  [/^Picked (.*)$/s, ([text]) => `Couleur ${text} sélectionnée`, ([text]) => `${text} 색을 선택했습니다`],
  [
    /^Keyed (\S+)( \(already transparent here\))?$/,
    ([color, isClear]) => `Couleur ${color} détourée${isClear ? ' (déjà transparente ici)' : ''}`,
    ([color, isClear]) => `${color} 색을 제거했습니다${isClear ? ' (여기는 이미 투명합니다)' : ''}`,
  ],
  [
    /^Cleanup applied to (\d+) frame\(s\)( inside the selection)? — Ctrl\+Z undoes all of it$/,
    ([n, inside]) => `Nettoyage de ${n} image(s)${inside ? ' dans la sélection' : ''} — Ctrl+Z pour tout annuler`,
    ([n, inside]) => `${n}개 프레임${inside ? '의 선택 영역' : ''}을 정리했습니다. Ctrl+Z로 모두 취소할 수 있습니다`,
  ],
  [
    /^Added (.*) — rename it in the Metadata panel$/s,
    ([name]) => `${name} ajouté — renommez-le dans le panneau Métadonnées`,
    ([name]) => `${name}을 추가했습니다. 메타데이터 패널에서 이름을 변경하세요`,
  ],
  [
    /^Frame offset (.*) \(non-destructive — bake from Align panel\)$/s,
    ([text]) => `Décalage de l’image ${text} (non destructif — appliquer depuis le panneau Alignement)`,
    ([text]) => `프레임 오프셋 ${text} (비파괴 변경 · 정렬 패널에서 적용)`,
  ],
  [/^Importing (.*)…$/s, ([file]) => `Importation de ${file}…`, ([file]) => `${file} 가져오는 중…`],
  [
    /^Import failed: (.*)\. The file must be a PNG\/APNG or GIF\.$/s,
    ([message]) => `Échec de l’importation : ${message}. Le fichier doit être un PNG/APNG ou un GIF.`,
    ([message]) => `가져오기 실패: ${message}. PNG/APNG 또는 GIF 파일을 선택하세요.`,
  ],
  [
    /^Import failed: (.*)$/s,
    ([message]) => `Échec de l’importation : ${message}`,
    ([message]) => `가져오기 실패: ${message}`,
  ],
  [
    /^Could not open project: (.*)$/s,
    ([message]) => `Impossible d’ouvrir le projet : ${message}`,
    ([message]) => `프로젝트를 열 수 없습니다: ${message}`,
  ],
  [
    /^Load failed: (.*)$/s,
    ([message]) => `Échec du chargement : ${message}`,
    ([message]) => `불러오기 실패: ${message}`,
  ],
  [
    /^Save failed: (.*)$/s,
    ([message]) => `Échec de l’enregistrement : ${message}`,
    ([message]) => `저장 실패: ${message}`,
  ],
  [/^Cleanup failed: (.*)$/s, ([message]) => `Échec du nettoyage : ${message}`, ([message]) => `정리 실패: ${message}`],
  [
    /^Saved (.*) to the channel folder$/s,
    ([file]) => `${file} enregistré dans le dossier du canal`,
    ([file]) => `${file}을 채널 폴더에 저장했습니다`,
  ],
  [/^Exported (.*)\.$/s, ([file]) => `${file} exporté.`, ([file]) => `${file}을 내보냈습니다.`],
  [
    /^Export failed: (.*)$/s,
    ([message]) => `Échec de l’exportation : ${message}`,
    ([message]) => `내보내기 실패: ${message}`,
  ],
  [
    /^(Undo|Redo): (.*)$/s,
    ([verb = '', step = ''], translate) => `${translate(verb)} : ${localizeStatusMessage(step, translate, 'fr')}`,
    ([verb = '', step = ''], translate) => `${translate(verb)}: ${localizeStatusMessage(step, translate, 'ko')}`,
  ],
  [/^Duplicate (\d+) frame\(s\)$/, ([n]) => `Dupliquer ${n} image(s)`, ([n]) => `프레임 ${n}개 복제`],
  [/^Cleanup (\d+) frame\(s\)$/, ([n]) => `Nettoyer ${n} image(s)`, ([n]) => `프레임 ${n}개 정리`],
  [/^Delete (\d+) frame\(s\)$/, ([n]) => `Supprimer ${n} image(s)`, ([n]) => `프레임 ${n}개 삭제`],
];

/** Why something has failed, wherever it stands in the line. */
const reasons: readonly (readonly [english: RegExp, french: string, korean: string])[] = [
  [
    /(\d+) frame\(s\) of (\d+×\d+) pixels don't fit into the editor/,
    '$1 image(s) de $2 pixels ne tiennent pas dans l’éditeur',
    '$2픽셀 프레임 $1개는 편집기에 들어가지 않습니다',
  ],
  [
    /A picture can't have (\d+×\d+) pixels\. Choose a smaller scale or another layout\./,
    'Une image ne peut pas avoir $1 pixels. Choisissez une échelle plus petite ou une autre disposition.',
    '이미지 크기는 $1픽셀일 수 없습니다. 더 작은 배율이나 다른 배치를 선택하세요.',
  ],
];

export function localizeStatusMessage(given: string, translate: Translate, language: string): string {
  const column = language.startsWith('fr') ? 1 : language === 'ko' ? 2 : null;
  if (column === null) return translate(given);
  const message = reasons.reduce((text, reason) => text.replace(reason[0], reason[column]), given);
  for (const pattern of patterns) {
    const match = pattern[0].exec(message);
    if (match) return pattern[column](match.slice(1), translate);
  }
  return translate(message);
}
