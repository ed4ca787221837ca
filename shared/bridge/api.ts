import type { NoArgs, Op } from './op';

// Backend requests

export interface ApiFormFile {
  field: string;
  filename: string;
  mimeType: string;
  /** A file on disk, registered with `registerUpload`; takes precedence over `bytes`. */
  fileRef?: string;
  bytes?: Uint8Array;
}

export interface ApiMultipartForm {
  fields: Record<string, string | string[]>;
  files?: ApiFormFile[];
}

export interface ApiRequestArgs {
  method: string;
  path: string;
  body?: unknown;
  form?: ApiMultipartForm;
  requestId?: string;
  timeoutMs?: number;
  headers?: Record<string, string>;
}

export type TransportErrorCode = 'TIMEOUT' | 'CANCELLED' | 'NETWORK_ERROR';

export interface ApiNetworkDiagnostic {
  requestId: string;
  method: string;
  /** Without query. */
  path: string;
  networkCode?: string;
}

export interface ApiProxyResponse {
  /** 0 when no reply came. */
  status: number;
  statusText: string;
  bodyText: string;
  /** When the service sent it, by its own clock. */
  date?: string;
  errorCode?: TransportErrorCode;
  diagnostic?: ApiNetworkDiagnostic;
}

interface ApiConfigureResult {
  baseUrl: string;
}
interface ApiCancelArgs {
  requestId: string;
}
interface UploadRegistrationArgs {
  path: string;
}
export interface UploadRegistration {
  fileRef: string;
}
interface ReleaseUploadsArgs {
  fileRefs: string[];
}

export interface ApiProxyOps {
  configure: Op<NoArgs, ApiConfigureResult>;
  request: Op<ApiRequestArgs, ApiProxyResponse>;
  cancel: Op<ApiCancelArgs, void>;
  clearSession: Op<NoArgs, void>;
  releaseRequests: Op<NoArgs, void>;
  registerUpload: Op<UploadRegistrationArgs, UploadRegistration>;
  releaseUploads: Op<ReleaseUploadsArgs, void>;
}

// Event streams

interface StreamLocaleArgs {
  locale?: string;
}
interface StreamRunningResult {
  running: boolean;
}
type StreamStatusState = 'open' | 'reconnecting' | 'closed';

export interface PluginProgressStreamOps {
  sseStart: Op<StreamLocaleArgs, StreamRunningResult>;
  sseStop: Op<NoArgs, StreamRunningResult>;
  sseSetLocale: Op<StreamLocaleArgs, StreamRunningResult>;
}

/** On `quorvel:api_event`. */
export type ApiStreamEvent = { type: 'message'; data: string } | { type: 'status'; state: StreamStatusState };

interface AgentSseStartArgs {
  projectId: string;
  afterSequence?: number;
  locale?: string;
}
interface AgentSseStopArgs {
  projectId: string;
}

export interface AgentRunStreamOps {
  agentSseStart: Op<AgentSseStartArgs, StreamRunningResult>;
  agentSseSetLocale: Op<StreamLocaleArgs, StreamRunningResult>;
  agentSseStop: Op<AgentSseStopArgs, StreamRunningResult>;
  agentSseStopAll: Op<NoArgs, StreamRunningResult>;
}

/** On `quorvel:agent_event`. */
export type AgentRunStreamEvent = { projectId: string } & (
  | { type: 'message'; data: string }
  | { type: 'status'; state: StreamStatusState; detail?: string }
);

interface UnifiedAgentSseAcquireArgs {
  locale?: string;
  lastAppliedEventId?: string;
}
interface UnifiedAgentSseAckArgs {
  eventId: string;
}
interface UnifiedAgentSseAckResult {
  acknowledged: boolean;
}

export interface UnifiedAgentStreamOps {
  unifiedAgentSseAcquire: Op<UnifiedAgentSseAcquireArgs, StreamRunningResult>;
  unifiedAgentSseSetLocale: Op<StreamLocaleArgs, StreamRunningResult>;
  unifiedAgentSseRelease: Op<NoArgs, StreamRunningResult>;
  unifiedAgentSseAck: Op<UnifiedAgentSseAckArgs, UnifiedAgentSseAckResult>;
  unifiedAgentSseStopAll: Op<NoArgs, StreamRunningResult>;
}

/** On `quorvel:unified_agent_event`. */
export type UnifiedAgentStreamEvent =
  | { type: 'message'; eventId: string | null; eventName: string | null; data: string }
  | { type: 'status'; state: StreamStatusState; detail?: string };

// Sign-in

export interface LoginWindowArgs {
  url: string;
  successUrlPrefix?: string;
  excludeUrlPrefix?: string;
  locale?: string;
}
export interface LoginWindowResult {
  completed: boolean;
}
interface NativeCallbackStartArgs {
  locale?: string;
}
export interface NativeCallbackListener {
  port: number;
}
export interface NativeCallbackCode {
  code: string | null;
}

export interface LoginWindowOps {
  openLoginWindow: Op<LoginWindowArgs, LoginWindowResult>;
}
export interface NativeCallbackOps {
  startNativeCallback: Op<NativeCallbackStartArgs, NativeCallbackListener>;
  waitNativeCallback: Op<NoArgs, NativeCallbackCode>;
  cancelNativeCallback: Op<NoArgs, { cancelled: true }>;
}

// Payment

export interface PaymentCallbackListener {
  port: number;
  state: string;
}
export type PaymentCallbackField = 'paymentKey' | 'orderId' | 'amount' | 'authKey' | 'customerKey' | 'code' | 'message';
/** Each present exactly when the callback's query carried it. */
export type PaymentCallbackResult = Partial<Record<PaymentCallbackField, string>>;

export interface PaymentCallbackOps {
  startPaymentCallback: Op<NoArgs, PaymentCallbackListener>;
  waitPaymentCallback: Op<NoArgs, PaymentCallbackResult | null>;
  cancelPaymentCallback: Op<NoArgs, null>;
}

export type ApiOps = PaymentCallbackOps &
  LoginWindowOps &
  NativeCallbackOps &
  PluginProgressStreamOps &
  AgentRunStreamOps &
  UnifiedAgentStreamOps &
  ApiProxyOps;
