import { useEffect, useRef, useState } from 'react';
import { ApiError } from '../../../core/api/apiError';
import { createId } from '../../../core/ids';
import { useServices } from '../../../core/services';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry, MediaHistoryInputs } from '../../../projects/model/mediaHistory';
import type { QueueJob } from '../../../projects/model/queueJob';
import { nowIso } from '../../../projects/model/recordValues';
import { useTranslation } from '../../../text';
import { failureText } from '../../../ui';
import {
  GenerationResultUnconfirmed,
  GenerationUnanswered,
  SpriteGenerationCancelled,
} from '../../generation/generationErrors';
import type { CurationAnswer, SpriteCurationRequest } from '../../generation/serviceReplies';
import { estimateCreditCost } from '../../inputs/creditEstimate';
import { isGenerationBusy, presetCurationAnswers } from '../../inputs/inputValues';
import type { CurationGroup, MediaInputConfig } from '../../inputs/mediaInputConfig';
import { useScopedGeneration } from '../../workspace-kit/useScopedGeneration';
import type { useMediaInputs } from './useMediaInputs';

type Curation = MediaHistoryInputs['curation'];

/** The status of a request that costs more than there is. */
const PAYMENT_REQUIRED = 402;

/** The questions before a generation. */
interface CurationDialog {
  scope: string;
  groups: readonly CurationGroup[];
  defaults: Curation;
}

interface SpriteQuestion {
  scope: string;
  request: SpriteCurationRequest;
  answer(answers: readonly CurationAnswer[] | null): void;
}

interface MediaGenerationOptions {
  config: MediaInputConfig;
  context: GenerationContext;
  inputs: ReturnType<typeof useMediaInputs>;
  activeJob: QueueJob | null;
  /** Shows an entry in the history: while it is made, when it has failed, and once it is there. */
  recordGenerated(entry: MediaHistoryEntry): void;
  removeTransient(id: string): void;
}

/** From the press of the button over the questions to the result. */
export function useMediaGeneration({
  config,
  context,
  inputs,
  activeJob,
  recordGenerated,
  removeTransient,
}: MediaGenerationOptions) {
  const { mediaGeneration } = useServices();
  const { t } = useTranslation();
  const { pluginType } = context;
  const scope = `${context.projectId}:${pluginType}`;
  const { prompt, dropdownValues, referenceCount, curationPreset } = inputs;

  const [openDialog, setDialog] = useState<CurationDialog | null>(null);
  const dialog = openDialog?.scope === scope ? openDialog : null;
  const [lastSuccessAt, setLastSuccessAt] = useState<number | null>(null);
  const [failedId, setFailedId] = useState<string | null>(null);
  const [unsavedId, setUnsavedId] = useState<string | null>(null);

  const [openQuestion, setQuestion] = useState<SpriteQuestion | null>(null);
  const question = openQuestion?.scope === scope ? openQuestion : null;
  const pendingQuestion = useRef<SpriteQuestion | null>(null);
  const answerQuestion = (answers: readonly CurationAnswer[] | null) => {
    pendingQuestion.current?.answer(answers);
    pendingQuestion.current = null;
    setQuestion(null);
  };
  // Whoever leaves a question unanswered doesn't wait for the result.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another scope is another plugin.
  useEffect(() => () => answerQuestion(null), [scope]);

  const explain = (error: unknown) => {
    if (!error || error instanceof SpriteGenerationCancelled) return undefined;
    if (error instanceof GenerationResultUnconfirmed) return t('media.resultUnconfirmed');
    if (error instanceof GenerationUnanswered) return t('media.requestUnanswered');
    return failureText(error);
  };

  const generation = useScopedGeneration({
    scope,
    request: async (curation: Curation, isCurrent): Promise<void> => {
      setDialog(null);
      const files = inputs.referenceFiles;
      const given: MediaHistoryInputs = {
        prompt,
        referenceCount,
        dropdowns: { ...dropdownValues },
        background: inputs.transparentBackground,
        curation,
      };
      let pending: MediaHistoryEntry = {
        id: createId('optimistic'),
        createdAt: nowIso(),
        inputs: given,
        outputs: [],
        creditCost: config.creditCost,
        status: 'pending',
      };
      const show = (entry: MediaHistoryEntry) => isCurrent() && recordGenerated(entry);
      const hide = () => isCurrent() && removeTransient(pending.id);

      const ask = (request: SpriteCurationRequest) =>
        new Promise<readonly CurationAnswer[] | null>((resolve) => {
          if (!isCurrent()) return resolve(null);
          hide();
          const asked: SpriteQuestion = {
            scope,
            request,
            answer: (answers) => {
              if (answers) show(pending);
              resolve(answers);
            },
          };
          pendingQuestion.current = asked;
          setQuestion(asked);
        });

      show(pending);
      try {
        const { historyEntry, kept } = await mediaGeneration.generate({
          context,
          config: {
            outputKind: config.outputKind,
            creditCost: estimateCreditCost(config, dropdownValues, prompt.length),
          },
          inputs: given,
          referenceFiles: files,
          onAccepted: (messageId) => {
            hide();
            pending = { ...pending, id: `msg_${messageId}` };
            show(pending);
          },
          onSpriteCuration: pluginType === 'sprite.sprite' ? ask : undefined,
        });
        hide();
        show(historyEntry);
        void kept.then(({ isKept, entry }) => {
          if (entry) show(entry);
          if (!isKept) setUnsavedId(historyEntry.id);
        });
        setLastSuccessAt(Date.now());
      } catch (error) {
        if (error instanceof SpriteGenerationCancelled) hide();
        else {
          if (isCurrent()) setFailedId(pending.id);
          show({ ...pending, status: 'failed', error: explain(error) });
          console.warn('Media generation failed.', error);
        }
        throw error;
      } finally {
        if (isCurrent()) answerQuestion(null);
      }
    },
  });

  const analysis = useScopedGeneration({
    scope: `${scope}:analysis`,
    request: async (preset: Curation | null) =>
      mediaGeneration.analyzeCuration?.({ prompt, pluginType, hasReference: referenceCount > 0 }).then((answer) => ({
        answer,
        preset,
      })),
    accepted: (result) => {
      if (!result?.answer) return;
      const { answer, preset } = result;
      const { groups } = answer;
      if (groups.length > 0) {
        const defaults = { ...answer.defaults, ...(preset && presetCurationAnswers(preset, groups)) };
        setDialog({ scope, groups, defaults });
      } else if (config.outputKind !== 'audio') {
        generation.generate(answer.defaults);
      }
    },
    failed: (error) => {
      console.warn('Curation analysis failed.', error);
      setDialog(null);
    },
  });

  const busy = isGenerationBusy(generation.isGenerating, activeJob, lastSuccessAt);

  /** People may change what they have entered while they are asked, and press twice before the screen knows. */
  const canGenerate = () => {
    const { referenceRequired, maxPromptLength = Number.POSITIVE_INFINITY } = config;
    const isReady = prompt.trim() !== '' && prompt.length <= maxPromptLength && !inputs.isReadingReferences;
    return isReady && !busy && !generation.isBusy() && !(referenceRequired && referenceCount === 0);
  };

  const startGenerate = () => {
    if (!canGenerate()) return;
    // What failed before is said.
    generation.cancel();
    inputs.forgetUnreadableFiles();
    if (config.curation.length === 0) return generation.generate({});
    const preset = curationPreset;
    inputs.clearCurationPreset();
    setDialog({
      scope,
      groups: config.curation,
      defaults: preset ? presetCurationAnswers(preset, config.curation) : {},
    });
    if (mediaGeneration.analyzeCuration) {
      analysis.cancel();
      analysis.generate(preset);
    }
  };

  return {
    busy,
    error: explain(generation.error) ?? explain(analysis.error),
    /** The entry of the generation that the error tells of. The service may know more about it by now. */
    failedEntryId: generation.error && failedId,
    /** It may have been made and paid for: another try would be another generation. */
    isOutcomeUnknown:
      generation.error instanceof GenerationResultUnconfirmed || generation.error instanceof GenerationUnanswered,
    lacksCredits: generation.error instanceof ApiError && generation.error.status === PAYMENT_REQUIRED,
    forgetFailure: () => {
      if (failedId) removeTransient(failedId);
      generation.cancel();
    },
    /** The entry of the last result whose files could not be saved in the project. */
    unsavedEntryId: unsavedId,
    curationOpen: dialog !== null,
    curationGroups: dialog?.groups ?? [],
    curationDefaults: dialog?.defaults ?? {},
    curationLoading: analysis.isGenerating,
    spriteCuration: question?.request ?? null,
    submitSpriteCuration: answerQuestion,
    startGenerate,
    confirmGenerate: (answers: Curation) => {
      if (canGenerate()) generation.generate(answers);
    },
    cancelCuration: () => {
      answerQuestion(null);
      analysis.cancel();
      setDialog(null);
    },
  };
}
