import type { AppServices } from '../core/services';
import { MockMediaGenerationService } from '../plugins/generation/mockMediaGenerationService';
import { RemoteAssetFetcher } from '../plugins/generation/remoteAssets';
import { MockThreeDGenerationService } from '../plugins/threeD/mockThreeDGenerationService';

type GenerationServices = Pick<AppServices, 'mediaGeneration' | 'threeDGeneration' | 'remoteAssets'>;

/** What makes images, sounds and models. */
export function createGenerationServices(): GenerationServices {
  return {
    mediaGeneration: new MockMediaGenerationService(),
    threeDGeneration: new MockThreeDGenerationService(),
    remoteAssets: new RemoteAssetFetcher(),
  };
}
