import { useMutation } from '@tanstack/react-query';
import { useLayoutEffect, useRef } from 'react';

/** One submission. */
interface GenerationToken {
  scope: string;
  /** False once nobody waits for the outcome any more. */
  active: boolean;
}

interface ScopedGeneration<Value, Result, Context> {
  /** What the work belongs to, such as one plugin of one project. Another scope leaves the work of this one behind. */
  scope: string;
  /** `isCurrent` tells at any later moment whether the outcome still matters here. */
  request(value: Value, isCurrent: () => boolean): Promise<Result>;
  /** Runs before the request; what it gives is handed to the other two. */
  before?(value: Value, isCurrent: () => boolean): Promise<Context> | Context;
  accepted?(result: Result, value: Value, context: Context | undefined): void;
  failed?(error: Error, value: Value, context: Context | undefined): void;
  mutationKey?: readonly unknown[];
}

interface Submission<Value> {
  value: Value;
  token: GenerationToken;
}

/** A submission was left behind before its work began. */
class StaleGenerationRequest extends Error {
  override readonly name = 'StaleGenerationRequest';

  constructor() {
    super('The generation scope changed before submission.');
  }
}

/** One request at a time in each scope. What comes back after people have gone elsewhere changes nothing. */
export function useScopedGeneration<Value, Result, Context = void>({
  scope,
  request,
  before,
  accepted,
  failed,
  mutationKey,
}: ScopedGeneration<Value, Result, Context>) {
  const current = useRef<{ scope: string | null; token: GenerationToken | null }>({ scope, token: null });
  const dropToken = () => {
    if (current.current.token) current.current.token.active = false;
    current.current.token = null;
  };
  const isCurrent = (token: GenerationToken) =>
    token.scope === current.current.scope && token === current.current.token;

  // biome-ignore lint/correctness/useExhaustiveDependencies: `dropToken` only writes into the reference.
  useLayoutEffect(() => {
    current.current.scope = scope;
    return () => {
      dropToken();
      current.current.scope = null;
    };
  }, [scope]);

  const mutation = useMutation<Result, Error, Submission<Value>, Context | undefined>({
    mutationKey,
    onMutate: ({ value, token }) => (isCurrent(token) ? before?.(value, () => isCurrent(token)) : undefined),
    mutationFn: ({ value, token }) => {
      if (!isCurrent(token)) throw new StaleGenerationRequest();
      return request(value, () => isCurrent(token));
    },
    onSuccess: (result, { value, token }, context) => {
      if (isCurrent(token)) accepted?.(result, value, context);
    },
    onError: (error, { value, token }, context) => {
      if (isCurrent(token)) failed?.(error, value, context);
    },
    onSettled: (_result, _error, { token }) => {
      if (current.current.token === token) current.current.token = null;
    },
  });
  const { variables, isPending, error, mutateAsync, reset } = mutation;

  /** Gives nothing when the call was ignored, cancelled or left behind. */
  const generateAsync = async (value: Value): Promise<Result | undefined> => {
    if (current.current.token || current.current.scope === null) return undefined;
    const token: GenerationToken = { scope: current.current.scope, active: true };
    current.current.token = token;
    const isWaitedFor = () => token.active && token.scope === current.current.scope;
    try {
      const result = await mutateAsync({ value, token });
      return isWaitedFor() ? result : undefined;
    } catch (failure) {
      if (!isWaitedFor() || failure instanceof StaleGenerationRequest) return undefined;
      throw failure;
    }
  };

  return {
    generateAsync,
    generate: (value: Value): void => void generateAsync(value).catch(() => {}),
    isBusy: () => current.current.token !== null,
    /** The work goes on, but nothing of its outcome arrives here. */
    cancel: (): void => {
      dropToken();
      reset();
    },
    isGenerating: isPending && (variables?.token.scope ?? scope) === scope,
    error: error && variables?.token.scope === scope ? error : null,
  };
}
