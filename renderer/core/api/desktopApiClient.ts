import type { ApiNetworkDiagnostic, ApiProxyResponse, ApiMultipartForm as BridgeForm } from '../../../shared/bridge';
import { invokeApi } from '../desktopBridge';
import type { ApiMultipartForm, RequestOptions } from './apiClient';
import { ApiError } from './apiError';
import { abortErrorCode, requestTimeoutFor } from './http';
import { localeCatalog } from './localeCatalog';
import { createRequestScope, type RequestScope } from './requestScope';
import { readServiceClock } from './serviceClock';
import { TransportClient, type TransportReply, type TransportRequest } from './transportClient';

/** Hands every request to the host, which owns the cookies, the origin and the network. */
export class DesktopApiClient extends TransportClient {
  protected readonly locales = localeCatalog;

  protected async exchange(request: TransportRequest, options: RequestOptions): Promise<TransportReply> {
    try {
      const timeoutMs = options.timeoutMs ?? requestTimeoutFor(request.path, request.form !== undefined);
      const scope = createRequestScope(options, timeoutMs);
      try {
        return await this.proxy(request, options, timeoutMs, scope);
      } catch (error) {
        if (!scope.signal.aborted) throw error;
        throw new ApiError('Request interrupted', 0, undefined, abortErrorCode(scope.signal));
      } finally {
        scope.dispose();
      }
    } finally {
      // Also when the request was never sent: the host would keep the files registered.
      const fileRefs = request.form?.files?.flatMap(({ fileRef }) => fileRef ?? []) ?? [];
      if (fileRefs.length > 0) invokeApi('releaseUploads', { fileRefs }).catch(() => {});
    }
  }

  private async proxy(
    { method, path, body, form }: TransportRequest,
    options: RequestOptions,
    timeoutMs: number,
    { signal, requestId }: RequestScope,
  ): Promise<TransportReply> {
    signal.throwIfAborted();
    const bridgeForm = form && (await toBridgeForm(form));
    signal.throwIfAborted();
    const headers = await this.requestHeaders(path, options.language, signal);
    signal.throwIfAborted();
    const cancel = () => {
      invokeApi('cancel', { requestId }).catch(() => {});
    };
    signal.addEventListener('abort', cancel, { once: true });
    try {
      const reply = await invokeApi('request', {
        method,
        path,
        // An absent body must stay absent: null is a body of its own.
        ...(body !== undefined && { body }),
        ...(bridgeForm && { form: bridgeForm }),
        requestId,
        timeoutMs,
        headers,
      });
      readServiceClock(reply.date);
      if (reply.errorCode) throw transportError(reply);
      signal.throwIfAborted();
      return reply;
    } finally {
      signal.removeEventListener('abort', cancel);
    }
  }
}

/** Files of the page cross the bridge as bytes, registered files by their reference. */
async function toBridgeForm({ fields, files = [] }: ApiMultipartForm): Promise<BridgeForm> {
  return {
    fields,
    files: await Promise.all(
      files.map(async ({ blob, ...file }) =>
        blob && !file.fileRef ? { ...file, bytes: new Uint8Array(await blob.arrayBuffer()) } : file,
      ),
    ),
  };
}

function transportError({ errorCode, diagnostic }: ApiProxyResponse): ApiError {
  const message =
    errorCode === 'NETWORK_ERROR' && diagnostic ? `NETWORK_ERROR [${describe(diagnostic)}]` : `${errorCode}`;
  return new ApiError(message, 0, diagnostic, errorCode);
}

function describe({ method, path, networkCode, requestId }: ApiNetworkDiagnostic): string {
  return [`${method} ${path}`, networkCode, `request=${requestId}`].filter(Boolean).join('; ');
}
