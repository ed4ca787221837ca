/*
 * Shows the contact page and its form, checks an inquiry against a schema and posts it. The form
 * starts from a draft kept in a store outside the component, and each change of its values is
 * written back there, so leaving the page doesn't lose the text. Submitting runs the schema first:
 * faulty input moves the focus to the first faulty field, sound input goes to the mutation. The
 * draft is emptied once the post has succeeded, so a failed inquiry can be sent again.
 */
import { useMutation } from '@tanstack/react-query';
import { MessageCircle } from 'lucide-react';
import { useEffect } from 'react';
import { Controller } from 'react-hook-form';
import { z } from 'zod';
import { createDraftStore } from '../../core/createAccountStore';
import { useSchemaForm } from '../../core/useSchemaForm';
import { Button, CONTROL_SURFACE, classNames, FieldFrame, PageHeading, SelectBox, TextInput } from '../../ui';
import { FormAlert, FormDone } from '../formMessages';
import { usePublicContext, usePublicText } from './publicContext';

/**
 * Trimming comes before the length check, so a value of spaces counts as empty, and what passes is
 * the trimmed text: ' Ana ' is sent as 'Ana'. `abort` stops at an empty value; without it an empty
 * email would fail the pattern as well.
 */
const filled = (message: string) => z.string().trim().min(1, { error: message, abort: true });

/** The messages are source texts. */
const Inquiry = z.object({
  category: filled('카테고리를 선택해주세요.'),
  name: filled('이름을 입력해주세요.'),
  email: filled('이메일을 입력해주세요.').regex(/^[^\s@]+@[^\s@]+\.[^\s@]+$/, '올바른 이메일 주소를 입력해주세요.'),
  content: filled('문의 내용을 입력해주세요.'),
});

/**
 * Both the draft's first state and what it returns to after sending. The empty category fails
 * `filled`, so one has to be chosen.
 */
const EMPTY = { category: '', name: '', email: '', content: '' };

/** What somebody has written and not sent, for when they come back. */
const DraftStore = createDraftStore(
  () => EMPTY,
  ({ content }) => content.trim() !== '',
);

/**
 * The value is what gets posted; the label is a source text that the select box translates through
 * `translateLabel`.
 */
const CATEGORIES = [
  { value: 'GENERAL', label: '일반' },
  { value: 'TECHNICAL', label: '기술 지원' },
  { value: 'OTHER', label: '기타' },
];

export function ContactPage() {
  const text = usePublicText();
  return (
    <section className="quorvel-page-stack mx-auto w-full max-w-3xl">
      <PageHeading
        icon={<MessageCircle />}
        title={text('고객 문의')}
        description={text('도움이 필요하신가요? Quorvel team이 가능한 빨리 당신의 문의에 답변해드립니다.')}
      />
      <ContactForm />
    </section>
  );
}

function ContactForm() {
  const { post } = usePublicContext();
  const text = usePublicText();
  // The draft is handed over as starting values. Later writes to the store come from the form
  // itself and don't flow back into it.
  const { control, register, handleSubmit, formState, subscribe } = useSchemaForm(Inquiry, {
    defaultValues: DraftStore.getState(),
    // What was wrong stands until the next attempt.
    reValidateMode: 'onSubmit',
    // Done below: the form's own way doesn't reach the category.
    shouldFocusError: false,
  });
  // The sort below gives 'too_small', the code of a failed `min(1)`, the number 0 and other codes
  // 1. With category empty, email malformed and content empty that makes 0, 1, 0, so the email's
  // message goes last while the two others keep their order.
  const { errors } = formState;
  // Subscribing copies the values without rendering this component for each keystroke. The
  // function that `subscribe` returns ends the subscription on unmount.
  useEffect(
    () => subscribe({ formState: { values: true }, callback: ({ values }) => DraftStore.setState(values) }),
    [subscribe],
  );
  // Fields that are empty come first.
  const messages = Object.values(errors).sort(
    (a, b) => Number(a.type !== 'too_small') - Number(b.type !== 'too_small'),
  );
  // `mutateAsync` rejects when the post fails, and the submit handler swallows that because
  // `isError` already brings up the alert. On failure the draft stays as it was.
  const sending = useMutation({
    mutationFn: (inquiry: z.infer<typeof Inquiry>) => post('/inquiries', inquiry),
    onSuccess: () => DraftStore.setState(EMPTY),
  });

  return (
    <form
      noValidate
      className="quorvel-panel quorvel-form-stack"
      onSubmit={handleSubmit(
        (inquiry) => sending.mutateAsync(inquiry).catch(() => {}),
        (faulty) => {
          // Clears the outcome of an earlier attempt, which would otherwise stand beside the new
          // field messages.
          sending.reset();
          // Goes by the schema's order, which is also the order on the screen. With name and
          // content faulty it finds 'name' and focuses `inquiry-name`, so the ids below must keep
          // to the `inquiry-` prefix plus the schema's key.
          const first = Object.keys(Inquiry.shape).find((name) => name in faulty);
          document.getElementById(`inquiry-${first}`)?.focus();
        },
      )}
    >
      <FieldFrame flat id="inquiry-category" label={text('카테고리')}>
        <Controller
          control={control}
          name="category"
          render={({ field }) => (
            <SelectBox
              id="inquiry-category"
              ariaLabel={text('카테고리')}
              placeholder={text('카테고리를 선택해주세요.')}
              options={CATEGORIES}
              translateLabel={text}
              value={field.value}
              onChange={field.onChange}
              error={!!errors.category}
            />
          )}
        />
      </FieldFrame>
      <div className="grid gap-4 sm:grid-cols-2">
        <FieldFrame flat id="inquiry-name" label={text('성함')}>
          <TextInput
            {...register('name')}
            id="inquiry-name"
            autoComplete="name"
            placeholder={text('이름을 입력해주세요.')}
            aria-invalid={!!errors.name}
          />
        </FieldFrame>
        <FieldFrame flat id="inquiry-email" label={text('이메일')}>
          <TextInput
            {...register('email')}
            id="inquiry-email"
            type="email"
            autoComplete="email"
            placeholder={text('이메일을 입력해주세요.')}
            aria-invalid={!!errors.email}
          />
        </FieldFrame>
      </div>
      <FieldFrame flat id="inquiry-content" label={text('문의 내용')}>
        <textarea
          {...register('content')}
          id="inquiry-content"
          placeholder={text('문의 내용을 입력해주세요.')}
          aria-invalid={!!errors.content}
          className={classNames(CONTROL_SURFACE, 'h-[clamp(8rem,100vh-32rem,15rem)] resize-y px-3 py-2.5')}
        />
      </FieldFrame>
      {/* The messages stand together, not each below its field. */}
      {messages.length > 0 && (
        <div className="flex flex-col gap-1 text-label text-danger">
          {messages.map(({ message = '' }) => (
            <p key={message} role="alert">
              {text(message)}
            </p>
          ))}
        </div>
      )}
      {sending.isSuccess && <FormDone>{text('문의가 접수되었습니다.')}</FormDone>}
      {sending.isError && <FormAlert>{text('문의 접수에 실패했습니다.')}</FormAlert>}
      <Button type="submit" className="self-end" busy={sending.isPending} busyLabel={text('문의 접수 중...')}>
        {text('문의')}
      </Button>
    </form>
  );
}
