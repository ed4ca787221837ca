// The services of this room in the application's record. `boot` builds them.
import type { KeywordExtractor } from './curation/session/promptKeywordExtractor';

declare module '../core/services' {
  interface AppServices {
    /** Finds what the 3D library is searched for. */
    keywordExtractor: KeywordExtractor;
  }
}
