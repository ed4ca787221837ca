/*
 * Supplies French wording for a game design document, along with the patterns that tie a French
 * request to it. Regular expressions called signs or said sit beside the phrases they select,
 * grouped by genre, theme, kind of noun, choice and topic. The phrases are ordinary strings whose
 * slots, such as {words}, {trouble} and {first}, stay literal here until a consumer replaces them.
 * Three small functions at the end cover what fixed text can't: joining a noun to an epithet, and
 * moving a noun between singular and plural. Nothing is computed on load beyond building this one
 * object.
 */
import type { Words } from './words';

/**
 * Genre and theme signs use \p{L} lookarounds because \b treats accented letters as non-word
 * characters, which would break words like "épée". Their g flag makes test and exec remember
 * lastIndex, so reusing one that way needs a reset; the pattern of plain, (?!), can't match, so
 * that theme has to be picked by other means. Grammar binds the phrases too: troubles follow
 * "les", "des" or "aux" and must stay plural, while treasures bring their own article, so
 * "chercher {treasure}" becomes "chercher le sel". The second item in lists is a key of kinds.
 */
export const french: Words = {
  genres: {
    voyage: {
      signs:
        /(?<!\p{L})(explor\p{L}*|voyag\p{L}*|navig\p{L}*|commerc\p{L}*|livr(e|er|aison|aisons|eur)|cargaisons?|dirigeables?|navires?|expéditions?|pilot\p{L}*|aventures?|carte)(?!\p{L})/giu,
      hook: "Chaque trajet change la carte, et le retour n'est jamais l'aller.",
      loop: [
        ['Choisir', 'la prochaine étape parmi les {words}, en sachant la moitié de ce que l’on voudrait savoir.'],
        ['Charger', 'pour le trajet. Ce qu’on laisse sur place est la vraie décision.'],
        ['Traverser', 'à la main, un œil sur les {trouble}.'],
        ['Dépenser', 'le gain pour aller un pas plus loin.'],
      ],
      rules: [
        ['La distance', 'se compte en vivres, pas en minutes. Un trajet court peut coûter plus qu’un long.'],
        ['La carte', 'ne se remplit que là où l’on est passé, et vieillit là où personne ne revient.'],
      ],
      ask: 'Qu’est-ce qui rend une traversée dangereuse ?',
      open: ['Peut-on voyager à deux ?', 'Que fait-on quand rien ne se passe en route ?'],
    },
    tend: {
      signs:
        /(?<!\p{L})(boutiques?|magasins?|boulanger\p{L}*|cafés?|restaurants?|cuisin\p{L}*|fermes?|jardins?|cultiv\p{L}*|plant\p{L}*|douillet\p{L}*|tenir|tient|gérer|gestion|auberge|clients?|décor\p{L}*|artisan\p{L}*)(?!\p{L})/giu,
      hook: 'Chaque journée se termine sans effort et donne une raison de rouvrir demain.',
      loop: [
        ['Ouvrir', 'la journée avec ce que la veille a laissé.'],
        ['S’occuper', 'des {words}, dans l’ordre qui paraît juste.'],
        ['Faire face', 'aux {trouble} avant que la soirée n’en souffre.'],
        ['Investir', 'le gain : plus de place, de meilleurs outils, un lendemain plus doux.'],
      ],
      rules: [
        ['Le temps', 'passe quand on agit, jamais quand on réfléchit.'],
        ['Les habitués', 'se souviennent de ce qu’ils ont reçu et reviennent avec leurs propres souhaits.'],
      ],
      ask: 'Qu’est-ce qui peut gâcher une bonne journée ?',
      open: ['Combien de jours avant le premier grand changement ?', 'Que propose-t-on à qui veut seulement décorer ?'],
      lists: ['clients', 'being'],
    },
    fight: {
      signs:
        /(?<!\p{L})(combat\p{L}*|batailles?|rpg|rogue\p{L}*|donjons?|monstres?|boss|ennemis?|épées?|chevaliers?|héros|cartes|decks?|chass\p{L}*|guerre|armes?|tir)(?!\p{L})/giu,
      hook: 'Aucun combat ne se gagne aux chiffres seuls : qui observe l’emporte.',
      loop: [
        ['Observer', 'ce qui attend plus loin, et ce que cela craint.'],
        ['Combattre', 'avec peu de gestes qui se combinent de mille façons, malgré les {trouble}.'],
        ['Prendre', 'une récompense sur trois. Les deux autres disparaissent.'],
        ['Grandir', 'dans la direction que le dernier combat a suggérée.'],
      ],
      rules: [
        ['Chaque adversaire', 'montre ce qu’il prépare. Un dégât est toujours le prix d’une erreur.'],
        ['Un style de jeu', 'tient en trois choix, pour pouvoir en changer en une heure.'],
      ],
      ask: 'Qu’est-ce qui rend un combat imprévisible ?',
      open: ['Que reste-t-il d’une partie perdue ?', 'Combien de temps un combat peut-il durer sans lasser ?'],
      lists: ['ennemis', 'being'],
    },
    jump: {
      signs: /(?<!\p{L})(plate-?formes?|saut\p{L}*|grimp\p{L}*|escalad\p{L}*|parkour|niveaux?|courir)(?!\p{L})/giu,
      hook: 'Bouger est un plaisir avant même d’avoir un but.',
      loop: [
        ['Lire', 'la salle d’un seul regard.'],
        ['Sauter', 'tôt, tard ou deux fois. Chaque choix est le bon quelque part.'],
        ['Tomber', 'à cause des {trouble}, et repartir dans la seconde.'],
        ['Revenir', 'chercher {treasure}, plus vite et par un autre chemin.'],
      ],
      rules: [
        ['Le saut', 'pardonne : un instant après le bord compte encore.'],
        ['Une idée à la fois', 's’apprend, se détourne une fois, puis s’efface.'],
      ],
      ask: 'Qu’est-ce qui empêche une course parfaite ?',
      open: ['Y a-t-il un chemin pour les mains lentes ?', 'Quel geste arrive tard et change tout ?'],
      lists: ['niveaux', 'place'],
    },
    riddle: {
      signs:
        /(?<!\p{L})(puzzles?|énigmes?|mystères?|détectives?|indices?|résou\p{L}*|évad\p{L}*|évasion|secrets?|logique|enquêt\p{L}*)(?!\p{L})/giu,
      hook: 'La réponse est toujours visible. La voir, c’est le jeu.',
      loop: [
        ['Regarder', 'jusqu’à ce qu’un détail cloche.'],
        ['Essayer', 'une idée. Essayer ne coûte rien.'],
        ['Trébucher', 'sur les {trouble}, et comprendre ce que dit vraiment la règle.'],
        ['Relier', 'ce que les {words} ont appris en une réponse que personne n’a demandée.'],
      ],
      rules: [
        ['Une règle', 's’ajoute à la fois, et aucune n’est jamais retirée.'],
        ['Les indices', 'montrent un endroit, jamais une réponse.'],
      ],
      ask: 'Qu’est-ce qui égare un joueur malin ?',
      open: [
        'Que se passe-t-il pour qui reste bloqué dix minutes ?',
        'La dernière énigme peut-elle se résoudre dès la première minute ?',
      ],
      lists: ['salles', 'place'],
    },
    defend: {
      signs:
        /(?<!\p{L})(défen\p{L}*|tours?|stratég\p{L}*|constru\p{L}*|bât\p{L}*|base|coloni\p{L}*|royaume|vagues?|siège|tactique|armée|empire)(?!\p{L})/giu,
      hook: 'Il manque toujours une décision pour être à l’abri.',
      loop: [
        ['Bâtir', 'là où la perte ferait le moins mal.'],
        ['Tenir', 'face aux {trouble} avec ce qui est debout.'],
        ['Réparer', 'ou renoncer. On a {treasure} pour l’un, jamais pour les deux.'],
        ['S’étendre', 'vers une nouvelle étape parmi les {words}.'],
      ],
      rules: [
        ['Chaque bâtiment', 'fait deux choses, dont une par hasard.'],
        ['L’alerte', 'arrive un tour à l’avance, pour tout le monde.'],
      ],
      ask: 'Qu’est-ce qui use les défenses ?',
      open: ['Perdre un tour peut-il être le meilleur coup ?', 'Que voit-on sans faire défiler l’écran ?'],
      lists: ['quartiers', 'place'],
    },
    dread: {
      signs:
        /(?<!\p{L})(horreur|peur|effray\p{L}*|survi\p{L}*|zombies?|hant\p{L}*|obscurité|cacher?|infiltration|cauchemars?|abandonn\p{L}*)(?!\p{L})/giu,
      hook: 'Ce qu’on entend est pire que ce qu’on voit, jusqu’à ce qu’on le voie.',
      loop: [
        ['Écouter', 'devant chaque porte.'],
        ['Se glisser', 'entre les {trouble}, lampe éteinte.'],
        ['Récolter', '{treasure}, jamais assez pour une nuit calme.'],
        ['Rentrer', 'au seul endroit sûr, et le rendre un peu plus sûr.'],
      ],
      rules: [
        ['La lumière', 'montre et trahit à la fois.'],
        ['Le son', 'traverse les murs, dans les deux sens.'],
      ],
      ask: 'Que craint-on le plus ?',
      open: [
        'Combien de temps la tension tient-elle sans fatiguer ?',
        'Y a-t-il un mode pour qui veut l’histoire sans la peur ?',
      ],
      lists: ['salles', 'place'],
    },
    race: {
      signs:
        /(?<!\p{L})(cours(e|es)|voitures?|karts?|dérap\p{L}*|vitesse|circuits?|pistes?|condui\p{L}*|motos?|surf|ski)(?!\p{L})/giu,
      hook: 'La trajectoire la plus rapide est celle que personne n’a encore osée.',
      loop: [
        ['Apprendre', 'les {words}, un virage après l’autre.'],
        ['Pousser', 'jusqu’à ce que les {trouble} répondent.'],
        ['Se rattraper', 'd’un geste. Aucune course n’est perdue à la première erreur.'],
        ['Régler', 'la machine avec {treasure}, pour l’adversaire qui allait plus vite.'],
      ],
      rules: [
        ['L’adhérence', 'se dépense dans les virages et revient en ligne droite.'],
        ['Les rivaux', 'commettent des erreurs, les mêmes que nous.'],
      ],
      ask: 'Qu’est-ce qui peut renverser une avance ?',
      open: ['Le dernier reçoit-il de l’aide, et cela se voit-il ?', 'Une course sans rivaux reste-t-elle amusante ?'],
      lists: ['circuits', 'place'],
    },
  },
  themes: {
    sky: {
      signs:
        /(?<!\p{L})(ciel|cieux|nuages?|vents?|dirigeables?|flottant\p{L}*|vol(er|ant|antes?)?|oiseaux?|ailes?|ballons?)(?!\p{L})/giu,
      places: 'îles',
      epithets: ['de cendre', 'de cuivre', 'du vent', 'des lanternes', 'de brume'],
      troubles: ['Courants descendants', 'Voiles déchirées', 'Pirates du ciel', 'Soutes à charbon vides'],
      treasures: ['le laiton', 'le charbon', 'la corde'],
    },
    sea: {
      signs:
        /(?<!\p{L})(mers?|océans?|îles?|bateaux?|pirates?|poissons?|pêch\p{L}*|vagues|ports?|phares?|plongée|sirènes?)(?!\p{L})/giu,
      places: 'ports',
      epithets: ['de sel', 'de corail', 'des marées', 'des mouettes', 'des profondeurs'],
      troubles: ['Bancs de brume', 'Tempêtes soudaines', 'Récifs cachés', 'Courants violents'],
      treasures: ['l’ambre', 'le bois flotté', 'le sel'],
    },
    night: {
      signs:
        /(?<!\p{L})(fantômes?|nuits?|esprits?|souvenirs?|mémoire|rêves?|lunes?|sorci\p{L}*|magi\p{L}*|sorts?|vampires?|morts?)(?!\p{L})/giu,
      places: 'maisons',
      epithets: ['de minuit', 'de lune', 'des soupirs', 'de l’oubli', 'des bougies'],
      troubles: ['Promesses brisées', 'Bougies trop courtes', 'Esprits jaloux', 'Matins précoces'],
      treasures: ['la cire', 'l’argent', 'la poussière de lune'],
    },
    forest: {
      signs:
        /(?<!\p{L})(forêts?|jardins?|animaux|animal|fermes?|plantes?|arbres?|nature|fleurs?|champignons?|chats?|renards?|abeilles?|villages?|bois)(?!\p{L})/giu,
      places: 'clairières',
      epithets: ['de mousse', 'd’ambre', 'des ronces', 'des clairières', 'des chansons'],
      troubles: ['Gelées tardives', 'Corbeaux gourmands', 'Racines emmêlées', 'Semaines sèches'],
      treasures: ['le miel', 'la résine', 'l’argile'],
    },
    space: {
      signs:
        /(?<!\p{L})(espace|spati\p{L}*|planètes?|étoiles?|robots?|extraterrestres?|galaxies?|mars|orbit\p{L}*|fusées?|astronautes?)(?!\p{L})/giu,
      places: 'planètes',
      epithets: ['de l’orbite', 'du silence', 'de rouille', 'des comètes', 'du lointain'],
      troubles: ['Batteries mourantes', 'Tempêtes solaires', 'Signaux perdus', 'Robots détraqués'],
      treasures: ['le carburant', 'la glace', 'le cuivre'],
    },
    deep: {
      signs:
        /(?<!\p{L})(grottes?|donjons?|mines?|souterrain\p{L}*|nains?|tombes?|cryptes?|ruines?|temples?|labyrinthes?|minerai)(?!\p{L})/giu,
      places: 'grottes',
      epithets: ['de fer', 'des échos', 'sans soleil', 'des eaux noires', 'sans nom'],
      troubles: ['Éboulements', 'Poches d’air vicié', 'Vieux pièges', 'Pas dans le noir'],
      treasures: ['le minerai', 'l’huile de lampe', 'la craie'],
    },
    city: {
      signs:
        /(?<!\p{L})(villes?|rues?|néons?|cyber\p{L}*|écoles?|bureaux?|trains?|crimes?|pirat(er|age)|métro|détectives?|ruelles?)(?!\p{L})/giu,
      places: 'rues',
      epithets: ['de néon', 'de la pluie', 'de minuit', 'des ruelles', 'de la foule'],
      troubles: ['Rues barrées', 'Voisins curieux', 'Coupures de courant', 'Rivaux fortunés'],
      treasures: ['la petite monnaie', 'la rumeur', 'le fil de cuivre'],
    },
    kitchen: {
      signs:
        /(?<!\p{L})(cuisin\p{L}*|boulanger\p{L}*|cafés?|restaurants?|pains?|recettes?|gâteaux?|thé|nouilles?|sushis?|nourriture)(?!\p{L})/giu,
      places: 'marchés',
      epithets: ['du dimanche', 'de safran', 'de braise', 'de sucre', 'de grand-mère'],
      troubles: ['Clients pressés', 'Étagères vides', 'Fours froids', 'Cuisiniers rivaux'],
      treasures: ['la farine', 'le sucre', 'le safran'],
    },
    plain: {
      signs: /(?!)/g,
      places: 'lieux',
      epithets: ['d’autrefois', 'du silence', 'de travers', 'd’emprunt', 'du dernier jour'],
      troubles: ['Délais trop courts', 'Choix étroits', 'Rivaux têtus', 'Coups du sort'],
      treasures: ['le fer', 'le papier', 'la bienveillance'],
    },
  },
  kinds: {
    place: {
      signs:
        /(île|planète|monde|niveau|ville|village|donjon|salle|port|gare|station|château|forêt|quartier|rue|jardin|circuit|piste|étage|grotte|royaume|région|tour|ruine|temple)$/i,
      general: /./,
      names: ['Havre', 'Terrasse', 'Caveau', 'Passage', 'Jardin', 'Escalier', 'Porte'],
      columns: ['Nom', 'Connu pour', 'Ennui', 'Rapporte'],
      traits: [
        'un marché qui ouvre une fois par semaine',
        'des gens qui ne font pas confiance deux fois',
        'une horloge qui tourne à l’envers',
        'le seul mécanicien honnête du coin',
        'des chansons qui indiquent le chemin',
        'une porte qui ferme tôt',
        'un escalier jamais pareil',
      ],
    },
    being: {
      signs:
        /(fantôme|ennemi|monstre|boss|héros|personnage|animal|robot|villageois|client|équipage|dragon|sorcière|chat|chien|renard|oiseau|extraterrestre|pirate|esprit|chevalier|rival|capitaine|zombie|ami|créature|élève|dieu|démon|magicien|garde|abeille)$/i,
      general: /(ennemi|monstre|boss|personnage|créature|rival)$/i,
      names: ['Gardien', 'Papillon', 'Molosse', 'Jumeau', 'Collectionneur', 'Chœur', 'Géant'],
      columns: ['Nom', 'Désire', 'Ennui', 'Laisse'],
      traits: [
        'qu’on lui demande, sans ordonner',
        'un nom perdu',
        'de la compagnie pour le retour',
        'gagner, juste une fois',
        'le dernier mot',
        'un coin tranquille',
        'ce que tous les autres veulent',
      ],
    },
    thing: {
      signs:
        /(objet|arme|carte|sort|recette|outil|navire|bateau|dirigeable|potion|relique|véhicule|voiture|compétence|pain|gâteau|énigme|quête|bâtiment|machine|instrument|chanson|lettre|colis|souvenir|plat|train|livre|jouet|plante|fleur)$/i,
      general: /(objet|outil|compétence|relique|arme|quête)$/i,
      names: ['Lampe', 'Boussole', 'Cloche', 'Gant', 'Clé', 'Miroir', 'Sifflet'],
      columns: ['Nom', 'Sert à', 'Ennui', 'Coûte'],
      traits: [
        'sortir d’une impasse',
        'voir un pas plus loin',
        'changer une perte en détour',
        'porter deux fois plus',
        'se faire entendre de loin',
        'reprendre une erreur',
        'se faire un ami',
      ],
    },
  },
  choices: [
    {
      said: /mort permanente|tout perdre|game over/i,
      ask: 'Que coûte un échec ?',
      rule: 'L’échec',
      options: [
        ['Du temps', 'coûte le chemin du retour, rien d’autre. Qui recommence en sait plus.'],
        ['Ce que l’on porte', 'coûte ce que l’on porte. Tout reste sur place jusqu’à ce qu’on revienne le chercher.'],
        [
          'La réputation',
          'coûte la confiance : les prix montent et les portes se ferment jusqu’à ce qu’on la regagne.',
        ],
      ],
    },
    {
      said: /coop|multijoueur|ensemble|amis?\b|solo|à deux|en ligne|seul/i,
      ask: 'Qui joue ?',
      rule: 'La compagnie',
      options: [
        ['Une personne', 'vient des personnages. Le jeu est écrit pour une personne, et il l’attend.'],
        ['Deux sur un écran', 'partage le canapé : deux rôles qui ont besoin l’un de l’autre, un seul écran.'],
        ['Des amis en ligne', 'arrive et repart à tout moment. Personne n’y perd sa progression.'],
      ],
    },
    {
      said: /\bminutes?\b|mobile|téléphone|courtes? parties?/i,
      ask: 'Combien de temps dure une partie ?',
      rule: 'Une partie',
      options: [
        ['Dix minutes', 'dure dix minutes : une décision, un résultat, une sauvegarde automatique.'],
        ['Une demi-heure', 'dure une demi-heure, avec une fin naturelle qui ne surprend jamais.'],
        ['Toute une soirée', 'dure une soirée. Les moments calmes sont aussi soignés que les sommets.'],
      ],
    },
  ],
  troubleIs: [
    'toujours annoncés un instant à l’avance',
    'plus graves à mesure qu’on attend',
    'utiles à qui sait lire les signes',
    'assez rares pour qu’on s’en souvienne',
  ],
  pillarIs: [
    'à l’écran dès la première minute, et encore en mouvement à la dernière heure',
    'jamais un simple décor, toujours quelque chose à utiliser, à déplacer ou à perdre',
    'peu au début, au cœur de tous les plans ensuite',
  ],
  hour: [
    ['0 à 5 min', 'Ni menu ni texte : on commence par {first}.'],
    ['5 à 20 min', 'Toute la boucle une fois, sans rien à perdre. Les {trouble} restent au loin.'],
    ['20 à 40 min', '{second} montre ce que l’on ne sait pas encore faire.'],
    ['40 à 60 min', 'Les {trouble} pour de bon, et {treasure} comme raison de revenir.'],
  ],
  topics: {
    boss: {
      signs: /\bboss\b/i,
      heading: 'Boss : {name}',
      points: [
        ['Entrée', 'annoncée dès la première heure par les {trouble}, vue tard.'],
        ['Trois phases', 'la première demande ce que l’on sait, la deuxième l’interdit, la troisième veut les deux.'],
        ['Point faible', '{treasure}. Qui en a gardé s’en sort mieux.'],
        ['Ensuite', '{name} a disparu, et {first} a changé pour toujours.'],
      ],
    },
    together: {
      signs: /multijoueur|coop|ensemble|en ligne/i,
      heading: 'Jouer ensemble',
      points: [
        ['Les rôles', 'l’un mène, l’autre réagit. On échange à chaque arrêt.'],
        ['Rejoindre', 'prend un bouton et marche en pleine partie.'],
        ['En solo', 'tout reste accessible, par d’autres moyens.'],
      ],
    },
    controls: {
      signs: /contrôles?|commandes?|manette|clavier|touches?/i,
      heading: 'Commandes',
      points: [
        ['Une main', 'suffit pour tout ce qui arrive souvent.'],
        ['Manette et clavier', 's’échangent à tout moment. Chaque touche se choisit.'],
        ['Maintenir', 'n’est jamais obligatoire : tout bouton tenu peut devenir un interrupteur.'],
      ],
    },
    story: {
      signs: /histoire|récit|scénario|intrigue|univers|personnages?/i,
      heading: 'L’histoire',
      points: [
        ['Début', 'quelqu’un est parti sans s’expliquer. Dernière trace : {first}.'],
        ['Milieu', 'chacun a une bonne raison, et même les {trouble} semblent en avoir une.'],
        ['Fin', 'on décide qui garde {treasure}. Aucune réponse n’est la bonne.'],
      ],
    },
    economy: {
      signs: /économie|argent|monnaie|prix|commerce|boutique/i,
      heading: 'Économie',
      points: [
        ['Les gains', '{treasure}, en quantités qui se comptent d’un regard.'],
        ['Les dépenses', 'toujours deux bonnes offres à la fois, et de quoi en payer une.'],
        ['L’équilibre', 'les prix suivent ce qui se vend le plus : aucune astuce ne dure.'],
      ],
    },
    proof: {
      signs: /tests?\b|mesures?|indicateurs?/i,
      heading: 'Comment savoir que ça marche',
      points: [
        ['Première minute', 'neuf testeurs sur dix font le bon geste sans rien lire.'],
        ['Premier échec', 'ils disent « c’est ma faute », pas « c’est injuste ».'],
        ['Dernière minute', 'ils en redemandent.'],
      ],
    },
  },
  anyTopic: [
    ['Où', 'd’abord dans {first}, puis partout.'],
    ['Ce que cela change', 'un plan qui marchait rencontre les {trouble} et demande réflexion.'],
    ['Comment on l’apprend', 'en voyant quelqu’un le faire, puis une fois sans risque.'],
  ],
  riskier: [
    'Aller plus loin que prévu',
    'double la récompense et la met entièrement en jeu. Le retour reste visible : personne ne peut crier à l’injustice.',
  ],
  gentler: ['Un filet', 'rattrape la première erreur de chaque partie. Qui n’en a pas besoin ne le voit jamais.'],
  headings: {
    loop: 'Boucle de jeu',
    pillars: 'Les piliers',
    rules: 'Mécaniques',
    troubles: 'Ce qui complique tout',
    hour: 'La première heure',
    open: 'Questions ouvertes',
    references: 'Références',
    order: 'Ordre d’apparition',
  },
  howMany: 'Combien de {words} faut-il au jeu fini ?',
  tableIntro: 'Les {words} du début, avec à chaque fois une raison de venir et une de partir.',
  documentName: 'Conception du jeu',
  partOf: 'Complète la conception de **{title}** et reprend là où elle s’arrête.',
  other: 'Autre',
  says: {
    tellMore: 'Parlez-moi du jeu : qui incarne-t-on, et que fait-on la plupart du temps ? Une phrase suffit.',
    askOne: 'Une réponse, et je rédige.',
    askTwo: 'Deux réponses, et je rédige.',
    aim: 'Savoir ce que {title} demande à ses joueurs',
    ready:
      'Le premier jet de **{title}** est prêt : la boucle, les {words} et la première heure. Dites-moi ce qu’il faut changer : un nom, une nouvelle section, plus court, plus risqué.',
    newDocument: '**{what}** a maintenant son propre document.',
    changed: 'C’est fait. {changes}.',
    unknown: 'J’ai cherché « {what} » sans le trouver dans le document, alors je n’ai rien changé.',
    thanks: 'Avec plaisir. Le document attend la prochaine idée.',
    quotes: 'Voici ce que dit le document sous « {heading} » :',
    noted: 'Le document ne le dit pas encore. J’ai ajouté la question aux questions ouvertes, pour ne pas l’oublier.',
  },
  changes: {
    draft: 'Premier jet',
    renamed: 'Renommé : {from} en {to}',
    shorter: 'Plus court, l’essentiel pour une première lecture',
    longer: 'Plus de détails, et comment savoir que ça marche',
    section: 'Nouvelle section : {what}',
    entries: 'Ajout parmi les {words} : {what}',
    removed: 'Retiré : {what}',
    riskier: 'Plus risqué, sans être injuste',
    gentler: 'Plus doux, avec un filet',
    note: 'Intégré : {what}',
    question: 'Nouvelle question ouverte',
  },
  joints: { flowing: ' ', label: ' : ' },
  // Takes the epithet first but puts the noun first, as French order requires: ("de sel", "Porte")
  // gives "Porte de sel". This needs no gender or number agreement because the theme epithets are
  // phrases opening with "de", "du", "des", "d’" or "sans", never bare adjectives. An entry such
  // as "salé" would read wrongly after a feminine noun like "Porte", so keep new epithets in the
  // same form. The single space is added here, which means neither argument should carry one at
  // the join.
  name: (epithet, noun) => `${noun} ${epithet}`,
  // Works on the ending alone. Words in ss, us or os come back untouched, which keeps "boss" and
  // "héros" whole; without that guard the last step would cut them to "bos" and "héro". Otherwise
  // "eaux" becomes "eau", then one final s or x is dropped, so "bateaux" gives "bateau" and
  // "donjons" gives "donjon". The singular matters because the signs in kinds list singular nouns
  // anchored at the end of the string: "donjon" matches there and "donjons" doesn't. An empty
  // string is returned as is.
  singular: (word) => (/(ss|us|os)$/i.test(word) ? word : word.replace(/eaux$/i, 'eau').replace(/[sx]$/i, '')),
  // The order of tests carries the rules. A word already ending in s, x or z is returned first, so
  // "boss" and "héros" stay put and a second call changes nothing, since every other branch yields
  // a final s or x. Next, eau and eu take an x ("bateau" to "bateaux", "lieu" to "lieux"), al
  // turns into aux ("animal" to "animaux"), and the rest gain an s ("donjon" to "donjons"). Only
  // the end of the string is examined, and an empty string falls through to the last branch and
  // gives "s".
  plural: (word) =>
    /[sxz]$/i.test(word)
      ? word
      : /(eau|eu)$/i.test(word)
        ? `${word}x`
        : /al$/i.test(word)
          ? word.replace(/al$/i, 'aux')
          : `${word}s`,
};
