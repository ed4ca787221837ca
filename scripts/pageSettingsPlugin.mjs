/** Answers the page's settings file while the page comes from the development server. */
export const pageSettingsPlugin = (webUrl) => ({
  name: 'quorvel-page-settings',
  configureServer(server) {
    server.middlewares.use('/build-settings.js', (_request, response) => {
      const { origin } = new URL(webUrl);
      const settings = { apiBaseUrl: `${origin}/external-api`, quorvelWebUrl: origin };
      response.setHeader('Content-Type', 'text/javascript');
      response.end(`window.quorvelBuildSettings = ${JSON.stringify(settings)};\n`);
    });
  },
});
