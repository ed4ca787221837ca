/** Answers the page's settings file where Vite serves the page. `webUrl()` is asked with each request. */
export const pageSettingsPlugin = (webUrl) => {
  const answerSettings = ({ middlewares }) => {
    middlewares.use('/build-settings.js', (_request, response) => {
      const { origin } = new URL(webUrl());
      const settings = { apiBaseUrl: `${origin}/external-api`, quorvelWebUrl: origin };
      response.setHeader('Content-Type', 'text/javascript');
      response.end(`window.quorvelBuildSettings = ${JSON.stringify(settings)};\n`);
    });
  };
  return { name: 'quorvel-page-settings', configureServer: answerSettings, configurePreviewServer: answerSettings };
};
