// Every piece of the kit in every state, on one page. For development only, so its texts are no catalogue's.
import { FolderOpen, MoreHorizontal, Plus } from 'lucide-react';
import { useState } from 'react';
import {
  Badge,
  BaseButton,
  Button,
  type ButtonVariant,
  Card,
  CardBody,
  ConfirmDialog,
  ContentState,
  ControlRow,
  EmptyState,
  FormModal,
  FormStack,
  ImageSlot,
  InputField,
  Panel,
  PromptTextarea,
  SectionHeading,
  SelectBox,
  SimpleConfirmDialog,
  Spinner,
  SuccessText,
  TextareaField,
  TextInput,
} from '.';
import { KitGroup } from './KitGroup';
import { KitPagePieces } from './KitPagePieces';

/**
 * The English sample texts, and at the same time the shape that the other language has to follow.
 * The keys of `buttons` are the button variants, because the page reads `text.buttons[variant]`.
 * The order in `styles` matters as well: an option's value is its position, and the entry at index
 * 3 is shown as disabled. The labels in `tabs` serve as React keys, so they have to differ from
 * each other.
 */
const ENGLISH = {
  buttons: { primary: 'Create project', subtle: 'Open folder', ghost: 'View all', danger: 'Delete project' },
  small: 'Small',
  busy: 'Saving…',
  name: 'Project name',
  nameHint: 'The folder gets this name.',
  email: 'E-mail',
  password: 'Password',
  passwordError: 'At least 8 characters.',
  notes: 'Notes',
  prompt: 'A floating island at dusk, brass airship moored to an old lighthouse, warm windows',
  styles: ['Photo', 'Illustration', 'Pixel art', 'Watercolour'],
  upload: 'Upload',
  remove: 'Remove image',
  emptyTitle: 'No projects yet',
  emptyText: 'Create one, or open a folder that you already have.',
  failed: 'Could not load cloud projects.',
  loading: 'Loading…',
  none: 'Nothing here yet.',
  retry: 'Retry',
  cancel: 'Cancel',
  deleteTitle: 'Delete "Tidebound"?',
  deleteText: "The folder and everything in it are removed from this device. This can't be undone.",
  deleteFailed: 'The folder is in use by another program.',
  formTitle: 'New project',
  formText: 'A folder on this device holds everything that you make.',
  tabs: ['Workspace', 'History'],
  saved: 'Saved',
};

/**
 * The type makes a missing or misspelt key a compile error. It doesn't check the length of the
 * lists, which are plain string arrays, so `styles` and `tabs` must be kept at the same length and
 * in the same order by hand. Otherwise a chosen index would mean something else after switching:
 * index 1 is "Illustration" in English and has to be "일러스트" here.
 */
const KOREAN: typeof ENGLISH = {
  buttons: { primary: '프로젝트 만들기', subtle: '폴더 열기', ghost: '모두 보기', danger: '프로젝트 삭제' },
  small: '작게',
  busy: '저장 중…',
  name: '프로젝트 이름',
  nameHint: '폴더 이름으로 사용됩니다.',
  email: '이메일',
  password: '비밀번호',
  passwordError: '8자 이상 입력해 주세요.',
  notes: '메모',
  prompt: '해 질 녘 하늘에 떠 있는 섬, 오래된 등대에 묶인 황동 비행선, 따뜻한 불빛이 새는 창문',
  styles: ['사진', '일러스트', '픽셀 아트', '수채화'],
  upload: '업로드',
  remove: '이미지 제거',
  emptyTitle: '아직 프로젝트가 없습니다',
  emptyText: '새로 만들거나 이미 가지고 있는 폴더를 열어 보세요.',
  failed: '클라우드 프로젝트를 불러오지 못했습니다.',
  loading: '불러오는 중…',
  none: '아직 아무것도 없습니다.',
  retry: '다시 시도',
  cancel: '취소',
  deleteTitle: '"Tidebound"을(를) 삭제할까요?',
  deleteText: '폴더와 그 안의 모든 파일이 이 기기에서 제거됩니다. 이 작업은 되돌릴 수 없습니다.',
  deleteFailed: '다른 프로그램이 폴더를 사용하고 있습니다.',
  formTitle: '새 프로젝트',
  formText: '만드는 모든 것이 이 기기의 폴더 하나에 담깁니다.',
  tabs: ['작업 공간', '기록'],
  saved: '저장됨',
};

/**
 * One row of buttons for each entry, in this order. Every row shows four states, which makes 4 × 4
 * = 16 buttons. A variant that is added here also needs a label under `buttons` in both languages.
 */
const VARIANTS: ButtonVariant[] = ['primary', 'subtle', 'ghost', 'danger'];
/**
 * `as const` keeps the entries as literal types instead of widening them to `string`, so each can
 * be passed on as a badge's `tone`. The word is also the badge's text and its React key. One more
 * badge without a tone follows them on the page, to show how a text that is too long looks.
 */
const TONES = ['neutral', 'accent', 'success', 'warning', 'danger', 'info'] as const;
/**
 * A sample picture inside the code, so the filled image slot needs no file and no request. The
 * encoding is necessary: a bare `#` in a data URL starts the fragment and would cut the SVG off at
 * its first colour. `#46539f` becomes `%2346539f`. The drawing is 4 wide and 3 high while the slot
 * is square, so `object-contain` leaves a strip of an eighth of the height above and below it.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"><path fill="#46539f" d="M0 0h4v3H0z"/><circle cx="2.8" cy="1" r=".5" fill="#f1ead8"/><path fill="#20243f" d="M0 2.2 1 1.6l1 .7 1-.4 1 .3V3H0z"/></svg>',
)}`;

/**
 * Holds just the state that the samples need to react: language, tab, chosen style and open
 * dialog. Nothing is loaded or saved, so a reload brings back the starting state. Many samples
 * have no handler at all, because they only show a look.
 */
export function KitPage() {
  // Switching swaps the texts in place and doesn't remount the page. Fields with a `defaultValue`
  // therefore keep what was typed into them. The prompt field is the exception: its `key` is the
  // prompt text, so a new language mounts it afresh with the new default.
  const [korean, setKorean] = useState(false);
  // The position of the tab and not its label, so the choice survives a change of language: 1 is
  // "History" and then "기록". It only moves `aria-selected`; no panel hangs on it.
  const [tab, setTab] = useState(0);
  // A string, because the option values are made with `String(index)`. "1" selects the second
  // style, "Illustration". Only the first select box is controlled by this state; the others start
  // from a `defaultValue` or from no value and don't follow it.
  const [style, setStyle] = useState('1');
  // One value for all three dialogs, so no two of them can be open together; null means that none
  // is. The danger button in the panel sets "confirm", submitting the prompt field sets "simple",
  // and both the interactive card and the button beside the danger button set "form".
  const [dialog, setDialog] = useState<'confirm' | 'simple' | 'form' | null>(null);
  // Read again on each render, so an open dialog changes its language together with the page.
  const text = korean ? KOREAN : ENGLISH;
  // Shared by every select box on the page. The last style comes out as `{ value: '3', label:
  // 'Watercolour', disabled: true }`, so each list also shows an option that can't be chosen.
  // Values don't depend on the language, which is why a selection stays valid when the labels
  // change.
  const styles = text.styles.map((label, index) => ({ value: String(index), label, disabled: index === 3 }));
  // Serves as cancel for all three dialogs, and as `onConfirm` of the simple one, where it shows
  // the successful path: the caller closes the dialog itself. The danger dialog takes the other
  // path. Its `onConfirm` always rejects, so `deleteFailed` appears inside it, and it stays open
  // until it is cancelled.
  const close = () => setDialog(null);

  // The labelled fields carry explicit ids because their labels repeat. `text.name` labels three
  // inputs, one of them in the form dialog; without an `id`, `fieldId` would make
  // `input-project-name` for each of them, and a label could then focus the wrong input. The
  // dialogs stand at the end and are always rendered, with `open` worked out from `dialog`.
  return (
    <div className="mx-auto flex max-w-[90rem] flex-col gap-4 p-8">
      <header className="flex items-center justify-between">
        <h1>Kit</h1>
        <div className="quorvel-segments">
          <button type="button" aria-pressed={!korean} onClick={() => setKorean(false)}>
            English
          </button>
          <button type="button" aria-pressed={korean} onClick={() => setKorean(true)}>
            한국어
          </button>
        </div>
      </header>

      <div className="grid gap-4 lg:grid-cols-[1.35fr_1fr]">
        <KitGroup title="Buttons: rest, busy, busy with a label, disabled">
          <div className="flex flex-col gap-3">
            {VARIANTS.map((variant) => (
              <div key={variant} className="flex flex-wrap gap-3">
                <Button variant={variant}>{text.buttons[variant]}</Button>
                <Button variant={variant} busy>
                  {text.buttons[variant]}
                </Button>
                <Button variant={variant} busy busyLabel={text.busy}>
                  {text.buttons[variant]}
                </Button>
                <Button variant={variant} disabled>
                  {text.buttons[variant]}
                </Button>
              </div>
            ))}
            <div className="flex flex-wrap items-center gap-3">
              <Button size="sm">{text.small}</Button>
              <Button size="sm" variant="subtle">
                <Plus aria-hidden />
                {text.small}
              </Button>
              <Button size="sm" variant="ghost" className="w-control-sm p-0" aria-label="More">
                <MoreHorizontal aria-hidden />
              </Button>
            </div>
          </div>
        </KitGroup>

        <KitGroup title="Badges, progress, choices">
          <div className="flex flex-wrap gap-2">
            {TONES.map((tone) => (
              <Badge key={tone} tone={tone}>
                {tone}
              </Badge>
            ))}
            <Badge>a text that is longer than a badge may be</Badge>
          </div>
          <progress className="my-5 block" value={0.4} aria-label="Progress" />
          <div className="flex flex-wrap items-center gap-4">
            <input type="checkbox" defaultChecked aria-label="Checked" />
            <input type="checkbox" aria-label="Unchecked" />
            <input type="checkbox" defaultChecked disabled aria-label="Disabled" />
            <input type="radio" name="kit" defaultChecked aria-label="Chosen" />
            <input type="radio" name="kit" aria-label="Not chosen" />
            <input type="range" aria-label="Amount" />
            <Spinner />
            <SuccessText>{text.saved}</SuccessText>
          </div>
          <div className="quorvel-segments mt-5" role="tablist">
            {text.tabs.map((label, index) => (
              <button key={label} type="button" role="tab" aria-selected={tab === index} onClick={() => setTab(index)}>
                {label}
              </button>
            ))}
          </div>
        </KitGroup>
      </div>

      <div className="grid gap-4 md:grid-cols-2 lg:grid-cols-3">
        <KitGroup title="Fields">
          <InputField id="kit-name" label={text.name} hint={text.nameHint} defaultValue="Skyforge" />
          <InputField id="kit-email" label={text.email} placeholder="mina@example.com" />
          <InputField
            id="kit-password"
            label={text.password}
            type="password"
            error={text.passwordError}
            defaultValue="123456"
          />
          <ControlRow>
            <InputField id="kit-code" label={text.name} defaultValue="Skyforge" />
            <Button variant="subtle">{text.retry}</Button>
          </ControlRow>
        </KitGroup>

        <KitGroup title="Inputs, select boxes">
          <div className="flex flex-col gap-3">
            <ControlRow>
              <TextInput aria-label="Small" size="sm" defaultValue="sm" />
              <TextInput aria-label="Strong" size="sm" emphasis defaultValue="emphasis" />
              <Badge tone="info">info</Badge>
            </ControlRow>
            <InputField bare aria-label="Read-only" readOnly readOnlyStyle defaultValue="/home/mina/Skyforge" />
            <TextInput aria-label="Disabled" disabled defaultValue="disabled" />
            <SelectBox ariaLabel="Style" options={styles} value={style} onChange={setStyle} />
            <div className="flex gap-2">
              <SelectBox ariaLabel="Narrow" options={styles} defaultValue="0" fitContent />
              <SelectBox ariaLabel="Invalid" options={styles} error />
            </div>
            <div className="flex gap-2">
              <SelectBox ariaLabel="Read-only" options={styles} defaultValue="0" readonly />
              <SelectBox ariaLabel="Disabled" options={styles} defaultValue="0" disabled />
            </div>
          </div>
        </KitGroup>

        <KitGroup title="Long text, images">
          <TextareaField id="kit-notes" label={text.notes} hint={text.nameHint} />
          <PromptTextarea
            key={text.prompt}
            aria-label="Prompt"
            rows={3}
            defaultValue={text.prompt}
            onSubmit={() => setDialog('simple')}
          />
          <div className="mt-4 grid grid-cols-3 gap-2">
            <ImageSlot uploadLabel={text.upload} removeLabel={text.remove} src={PICTURE} name="island.png" />
            <ImageSlot uploadLabel={text.upload} removeLabel={text.remove} />
            <ImageSlot uploadLabel={text.upload} removeLabel={text.remove} primary={false} />
          </div>
        </KitGroup>
      </div>

      <div className="grid gap-4 md:grid-cols-2 lg:grid-cols-3">
        <EmptyState
          icon={<FolderOpen />}
          title={text.emptyTitle}
          description={text.emptyText}
          action={<Button size="sm">{text.formTitle}</Button>}
        />
        <Card>
          <ContentState
            state="error"
            message={text.failed}
            action={
              <Button size="sm" variant="subtle">
                {text.retry}
              </Button>
            }
          />
        </Card>
        <div className="flex flex-col gap-3">
          <ContentState
            layout="inline"
            state="error"
            message={text.failed}
            action={
              <Button size="sm" variant="subtle">
                {text.retry}
              </Button>
            }
          />
          <ContentState layout="inline" state="loading" message={text.loading} />
          <ContentState layout="inline" state="empty" message={text.none} />
        </div>
        <Card>
          <ContentState state="loading" message={text.loading} />
        </Card>
        <Card interactive ariaLabel={text.formTitle} onClick={() => setDialog('form')}>
          <CardBody>
            <SectionHeading title={text.formTitle} hint="interactive" />
            <p className="mt-2 text-muted">{text.formText}</p>
          </CardBody>
        </Card>
        <Panel>
          <SectionHeading
            title={text.formTitle}
            action={
              <Button size="sm" variant="ghost">
                {text.buttons.ghost}
              </Button>
            }
          />
          <div className="mt-3 flex gap-2">
            <Button variant="danger" onClick={() => setDialog('confirm')}>
              {text.buttons.danger}
            </Button>
            <Button variant="subtle" onClick={() => setDialog('form')}>
              {text.formTitle}
            </Button>
          </div>
        </Panel>
      </div>

      <KitPagePieces korean={korean} />

      <ConfirmDialog
        open={dialog === 'confirm'}
        title={text.deleteTitle}
        message={text.deleteText}
        confirmLabel={text.buttons.danger}
        cancelLabel={text.cancel}
        tone="danger"
        onCancel={close}
        onConfirm={() => Promise.reject(new Error(text.deleteFailed))}
      />
      <SimpleConfirmDialog
        open={dialog === 'simple'}
        title={text.deleteTitle}
        message={text.deleteText}
        confirmLabel={text.buttons.danger}
        cancelLabel={text.cancel}
        tone="danger"
        onCancel={close}
        onConfirm={close}
      />
      <FormModal
        open={dialog === 'form'}
        onClose={close}
        title={text.formTitle}
        subtitle={text.formText}
        footer={
          <>
            <BaseButton variant="ghost" onClick={close}>
              {text.cancel}
            </BaseButton>
            <Button onClick={close}>{text.buttons.primary}</Button>
          </>
        }
      >
        <FormStack>
          <InputField id="kit-form-name" label={text.name} hint={text.nameHint} />
          <SelectBox ariaLabel="Style" options={styles} defaultValue="0" />
          <TextareaField id="kit-form-notes" label={text.notes} />
        </FormStack>
      </FormModal>
    </div>
  );
}
