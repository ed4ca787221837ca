// Addresses inside the application are resolved against an origin that exists nowhere and is never shown or sent.
const APP_ORIGIN = 'https://quorvel.invalid';

/** The address as the application understands it; null when it is none. */
export function resolveAddress(address: string): URL | null {
  try {
    return new URL(address, APP_ORIGIN);
  } catch {
    return null;
  }
}

export function isAppAddress(url: URL): boolean {
  return url.origin === APP_ORIGIN;
}
