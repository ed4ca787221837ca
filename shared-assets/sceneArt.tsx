// The two scenes that greet people, put together from the game art that the stand-in service hands out.

import lanternKeeper from '../service/art/pictures/lantern-keeper-portrait.jpg';
import lighthouseIsle from '../service/art/pictures/lighthouse-isle-at-dusk.jpg';
import skyCourier from '../service/art/pictures/sky-courier-figure.png';

/** 1280 by 480. What matters stands on the right: text lies over the left. */
export function HomeScene() {
  return (
    <>
      <filter id="evening">
        <feColorMatrix values="1.05 0 0 0 .02  0 .94 0 0 .01  0 0 .9 0 .01  0 0 0 1 0" />
      </filter>
      <image href={lighthouseIsle} y={-165} width={1280} height={1280} />
      <image href={skyCourier} x={888} y={68} width={410} height={729} filter="url(#evening)" />
    </>
  );
}

/** 1000 by 1200. */
export function SignInScene() {
  return <image href={lanternKeeper} x={-110} width={1200} height={1200} />;
}
