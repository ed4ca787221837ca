// The services of this room in the application's record. `boot` builds them.
import type { MediaGeneration } from './generation/mediaGeneration';
import type { RemoteAssets } from './generation/remoteAssets';
import type { ThreeDGeneration } from './threeD/threeDGeneration';

declare module '../core/services' {
  interface AppServices {
    mediaGeneration: MediaGeneration;
    threeDGeneration: ThreeDGeneration;
    remoteAssets: RemoteAssets;
  }
}
