// The API leaves much open, and a client has to bear all of it. The service answers in one of two manners: comfortable, as
// a client would wish it, or difficult, as awkwardly as the API allows. What is refused is the same in both.
//
// Each row: what is left open, then how it is in the comfortable manner and in the difficult one. Seconds pass at the
// service's pace.
const choices = {
  /** Optional fields: told when there is something to tell, or null, all of them. */
  optionalFields: ['told', 'null'],
  /** Where an error puts its reason. Some statuses come without one then (http.ts). */
  errorReason: ['in message', 'in detail'],

  /** How long an access cookie is good. After that any request renews it by the refresh cookie, which is good once. */
  accessSeconds: [Number.POSITIVE_INFINITY, 5 * 60],
  /** When the refresh cookie changes. */
  refreshCookie: ['when the member is first read', 'with the access cookie'],
  /** Cookies outlive the browser, or say nothing of it. */
  cookies: ['with Max-Age', 'without Max-Age'],
  /** A member's `customerKey`: there from the start, or empty until something is bought on the web site. */
  customerKey: ['from the start', 'after a purchase'],

  /** When the list of payments has an order: once it is paid, or as soon as its checkout opens, paid or not. */
  ordersListed: ['when paid', 'at checkout'],
  /** How long the confirmation of a payment takes. */
  confirmSeconds: [0, 14],
  /** Lists that end after today: empty there, or refused. */
  futureDates: ['allowed', 'refused'],
  /** Nobody has subscribed: null, or 404. */
  noSubscription: ['null', 'not found'],

  /** What the history of a project calls its messages. */
  projectHistoryIds: ['numbers', 'texts'],
  /** The `id` in the history of a work channel: that of the message, or the entry's own. */
  channelHistoryIds: ['of the message', 'of the entry'],
  /** How long after its event the histories and the list of documents tell of a result, by everybody's clock. */
  listsTrailMs: [0, 1500],
  /** Work that hasn't ended stands in the histories, or doesn't. */
  runningWork: ['listed', 'not listed'],
  /** A model in another format: told with the model, or as a message of its own. */
  conversions: ['with the model', 'own message'],
  /** What the reply to a 3D request names: the message of the result and the job, or now one of them, now the other. */
  modelReplies: ['message and job', 'one of them'],

  /** Under the number of a request the histories have its end alone, or before it another completed text. */
  furtherMessages: ['none', 'a completed text'],
  /** The planning agent's questions stand in the histories as they were asked, or as no more than their text. */
  keptQuestions: ['as asked', 'as text'],
  /** What people say is listed before the planning agent's answer, or after the answer, also of other plugins. */
  saidListed: ['before the answer', 'after the answer'],

  /** The open questions of a sprite sheet stand in its running message, or in a completed one, which keeps their text. */
  spriteQuestions: ['in its message', 'in a message of their own'],
  /** What follows an answer to a sprite sheet's questions is told under this message. */
  afterSpriteAnswer: ['same message', 'new message'],
  /** What follows an answer to the planning agent's questions is told under this message. */
  afterPlanAnswer: ['new message', 'same message'],
  /** How long the reply to an answer takes. */
  answerSeconds: [0, 35],
  /** A duplicate, with the `requestId` of an earlier request: done again, or refused. */
  repeatedRequests: ['done again', 'refused'],
  /** The status for an answer that nobody waits for any more. */
  staleAnswer: [409, 400],

  /** Where the agents' events can be resumed: after any moment that is remembered, or only after an id given out. */
  resumableFrom: ['any moment', 'known ids'],
  /** How often the code agent tells its questions. The second time comes while their answer is on its way. */
  codeQuestions: ['once', 'twice'],
  /** How the code agent writes the names of its fields. */
  agentFields: ['camelCase', 'snake_case'],

  /** Files let pages of other origins read them, or don't. */
  filesForPages: ['readable', 'not readable'],
  /** How long the list of languages takes. */
  localesSeconds: [0, 3],
} as const;

type Choices = typeof choices;
export type Manner = { readonly [Choice in keyof Choices]: Choices[Choice][number] };
export type MannerName = 'comfortable' | 'difficult';

/** What `QUORVEL_SERVICE_MANNER` asks for. */
export const usualManner = (): MannerName =>
  process.env.QUORVEL_SERVICE_MANNER === 'difficult' ? 'difficult' : 'comfortable';

export function mannerOf(name: MannerName): Manner {
  const column = name === 'comfortable' ? 0 : 1;
  return Object.fromEntries(Object.entries(choices).map(([choice, manners]) => [choice, manners[column]])) as Manner;
}

/** An optional field that clients can do without. */
export const optional = <T>({ optionalFields }: Manner, value: T): T | undefined =>
  optionalFields === 'told' ? value : undefined;

/** What goes out as JSON: fields without a value are left out, or null. */
export const toJson = (value: unknown, { optionalFields }: Manner): string =>
  JSON.stringify(value, optionalFields === 'null' ? (_, field: unknown) => field ?? null : undefined);
