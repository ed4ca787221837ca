/** Where Canadian French has a word of its own: the English text and its Canadian form. */
export const frCaOverrides: ReadonlyMap<string, string> = new Map([
  ['Only image files can be uploaded.', 'Seuls les fichiers image peuvent être téléversés.'],
  ['Only document files can be uploaded.', 'Seuls les documents peuvent être téléversés.'],
  ['Create a channel before uploading attachments.', 'Créez un canal avant de téléverser des pièces jointes.'],
  ['Mock — no upload in this build.', 'Simulation — aucun téléversement dans cette version.'],
  [
    'Enter a prompt or upload a reference image to generate!',
    'Saisissez une consigne ou téléversez une image de référence pour générer!',
  ],
  ['Cloud', 'Infonuagique'],
  ['Import cloud project {{name}}', 'Importer le projet infonuagique {{name}}'],
  ['Could not load cloud projects.', 'Impossible de charger les projets infonuagiques.'],
  ['Cloud task queue', 'File d’attente infonuagique'],
  ['Upload image', 'Téléverser une image'],
  ['Upload an image', 'Téléverser une image'],
  ['Upload an image.', 'Téléversez une image.'],
  ['Upload a source image', 'Téléverser une image source'],
  ['Upload texture pattern', 'Téléverser un motif de texture'],
  ['Upload a reference to generate.', 'Téléversez une référence pour générer.'],
  ['Upload a reference image to generate.', 'Téléversez une image de référence pour générer.'],
  [
    'Upload a reference image to generate (image-to-3D).',
    'Téléversez une image de référence pour générer un modèle 3D.',
  ],
  [
    'Upload an image or pick a gradient preset. PNG, JPEG, WebP, or GIF up to 5 MB.',
    'Téléversez une image ou choisissez un dégradé prédéfini. PNG, JPEG, WebP ou GIF, jusqu’à 5 Mo.',
  ],
  [
    'File will be stored in your local cache for this session. When the channel scene is saved, it uploads to your user cloud vault.',
    'Le fichier sera stocké dans votre cache local pour cette session. Lors de l’enregistrement de la scène du canal, il sera transféré vers votre espace infonuagique personnel.',
  ],
  [
    'Remove the app registration and server links while keeping the files. You can then delete the server project from its cloud card in Projects.',
    'Retirez l’inscription dans l’application et les liens avec le serveur tout en conservant les fichiers. Vous pourrez ensuite supprimer le projet du serveur depuis sa carte infonuagique dans Projets.',
  ],
]);
