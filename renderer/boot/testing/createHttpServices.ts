import { createAuthServices } from '../createAuthServices';

/** The account services of the desktop application, over whatever host the test has installed. */
export const createHttpServices = () =>
  createAuthServices({
    withoutHost: null,
    config: {
      runtime: 'desktop',
      apiMode: 'http',
      apiBaseUrl: 'https://web.example/external-api',
      quorvelWebUrl: 'https://web.example',
    },
  });
