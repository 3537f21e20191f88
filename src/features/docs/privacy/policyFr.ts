/*
 * Holds the French wording of the privacy policy as one constant of the same type as the English
 * one, so code that can show one can show the other. It is plain data, built once when the module
 * loads, and the readonly types forbid changing it only at compile time. The legal notice link
 * takes the French page, while the support address is the same constant as in English. Sections
 * and blocks follow the English text one for one: when a list item, a table row or a provider is
 * added here, nothing but the editor's care keeps the other language in step.
 */
import { LEGAL_PAGES, SUPPORT_EMAIL } from "../../../platform/product";
import type { PrivacyPolicy } from "./policy";

/**
 * The same fact often stands in several places, so one change may touch them all: Ollama is named
 * in the summary, in the provider list of section 2 and in the warning below it, and the relay in
 * the summary, the first section and section 2. Menu paths such as Paramètres → À propos and the
 * Données tab are typed as text, so renaming them in the interface doesn't update them here. The
 * references to sections 2, 3 and 4 rely on the numbers typed in the titles. Each text must stay
 * on one line of Markdown, while titles and table headers take no markup.
 */
export const PRIVACY_POLICY_FR: PrivacyPolicy = {
  intro:
    "Kestrovane (KVN) garde votre patrimoine sur votre appareil. Cette page dit ce qui y est conservé, ce qui en sort, quand, et qui le reçoit.",
  tldr: [
    "**Vos données vivent sur votre appareil**, pas sur les serveurs de l’éditeur.",
    "**Aucun suivi** : ni télémétrie, ni mesure d’audience, ni cookie publicitaire.",
    "**Vos clés API restent sur votre appareil.** Elles accompagnent chaque demande d’analyse jusqu’au fournisseur d’IA, et le relais de KVN ne les enregistre jamais.",
    "**Le fournisseur d’IA que vous choisissez** reçoit seulement les données de l’analyse en cours. Certains traitent les données hors de l’Union européenne. Avec Ollama, rien ne quitte votre machine.",
    "**Aucun compte** à créer.",
  ],
  sections: [
    {
      id: "editeur",
      title: "Qui édite l’application",
      body: [
        {
          kind: "p",
          text: `Kestrovane édite l’application. Son adresse postale et ses coordonnées figurent dans les [mentions légales](${LEGAL_PAGES.fr}).`,
        },
        {
          kind: "note",
          tone: "info",
          text: "L’éditeur ne conserve aucune donnée personnelle sur ses serveurs. Sur un ordinateur, le relais qui va chercher les cours fonctionne sur votre propre machine. Sur Android, certaines demandes passent par le relais de l’éditeur, qui n’en enregistre rien. Le site de présentation et les téléchargements sont hébergés en France.",
        },
        {
          kind: "p",
          text: `Une question ? Écrivez à [${SUPPORT_EMAIL}](mailto:${SUPPORT_EMAIL}), ou utilisez le bouton « Contacter le support » dans Paramètres → À propos.`,
        },
      ],
    },
    {
      id: "donnees-locales",
      title: "1. Les données gardées sur votre appareil",
      body: [
        {
          kind: "p",
          text: "Elles se trouvent dans le stockage du navigateur ou de l’application. La version de bureau les garde dans un dossier de votre ordinateur :",
        },
        {
          kind: "ul",
          items: [
            "vos comptes, vos positions et votre journal de transactions",
            "le patrimoine saisi à la main : comptes courants, épargne, biens, crédits",
            "vos réglages",
            "les résultats des analyses IA",
            "la clé API de chaque fournisseur que vous avez configuré",
            "le relevé de votre consommation d’IA",
          ],
        },
        {
          kind: "p",
          text: "Elles ne quittent l’appareil que dans ces cas. Les demandes de cours et d’actualités, qui nomment seulement des titres, sont décrites dans la section 3.",
        },
        {
          kind: "ul",
          items: [
            "vous exportez une sauvegarde depuis l’onglet Données",
            "vous transférez vos données vers un autre de vos appareils, chiffrées et protégées par un code PIN",
            "vous lancez une analyse IA (section 2)",
            "vous envoyez un rapport de bug (section 4)",
          ],
        },
      ],
    },
    {
      id: "donnees-ia",
      title: "2. Ce que reçoit le fournisseur d’IA",
      body: [
        {
          kind: "p",
          text: "Rien n’est envoyé tant que vous ne demandez pas une analyse. Le fournisseur actif reçoit alors :",
        },
        {
          kind: "table",
          headers: ["Analyse", "Données envoyées"],
          rows: [
            [
              "Analyse d’un secteur",
              "Le secteur, puis le nom, le code et le cours de vos titres de ce secteur, et des articles de presse récents. Ni quantités, ni montants.",
            ],
            [
              "Analyse approfondie d’un titre",
              "Le nom, le code et le cours du titre, et des articles de presse récents.",
            ],
            [
              "Import d’un document",
              "Le texte du document que vous avez choisi, avec tout ce qu’il contient.",
            ],
            [
              "Import de captures d’écran",
              "L’image entière. **Masquez votre nom et vos numéros de compte** avant l’import, et **rognez ce qui n’est pas utile**.",
            ],
          ],
        },
        {
          kind: "p",
          text: "Les demandes passent par le relais de KVN, qui les transmet sans rien enregistrer. Votre clé API voyage avec chaque demande : c’est elle qui vous identifie auprès du fournisseur.",
        },
        {
          kind: "p",
          text: "Chaque fournisseur applique ses propres règles. Voici où il traite les données :",
        },
        {
          kind: "ul",
          items: [
            "[Gemini (Google)](https://ai.google.dev/gemini-api/terms) : États-Unis",
            "[Cerebras](https://www.cerebras.ai/privacy-policy) : États-Unis",
            "[Groq](https://groq.com/privacy-policy) : États-Unis",
            "[Mistral](https://mistral.ai/terms) : Union européenne",
            "[Claude (Anthropic)](https://www.anthropic.com/legal/privacy) : États-Unis",
            "[OpenAI](https://openai.com/policies/privacy-policy/) : États-Unis",
            "[DeepSeek](https://cdn.deepseek.com/policies/en-US/deepseek-privacy-policy.html) : **Chine**",
            "[Grok (xAI)](https://x.ai/legal/privacy-policy) : États-Unis",
            "[Perplexity](https://www.perplexity.ai/hub/legal/privacy-policy) : États-Unis",
            "[OpenRouter](https://openrouter.ai/privacy) : États-Unis, puis le pays du modèle choisi",
            "Ollama : votre propre machine",
          ],
        },
        {
          kind: "note",
          tone: "warn",
          text: "Hors de l’Union européenne, vos données ne bénéficient pas toujours de la même protection. Si c’est important pour vous, choisissez Mistral ou Ollama.",
        },
      ],
    },
    {
      id: "donnees-marche",
      title: "3. Cours, actualités et nouvelles versions",
      body: [
        {
          kind: "p",
          text: "Pour afficher des données à jour, KVN interroge ces services publics :",
        },
        {
          kind: "ul",
          items: [
            "**Yahoo Finance** : cours, historiques, données des sociétés, taux de change et recherche de titres",
            "**OpenFIGI** : retrouver le code d’un titre à partir de son ISIN ou de son CUSIP",
            "**SEC EDGAR** (régulateur américain) : comptes des sociétés cotées aux États-Unis et déclarations trimestrielles des grands investisseurs. Ce service exige une adresse de contact : KVN donne celle de son support, ou la vôtre si vous l’avez indiquée au lancement.",
            "**FRED** (Réserve fédérale de Saint-Louis) et **la Banque des règlements internationaux** : taux directeurs et taux des États",
            "**Google News et Bing News** : articles récents sur un titre ou un secteur",
            "**Le serveur de téléchargement de KVN** : une fois par jour, un fichier public dit s’il existe une nouvelle version. Vous pouvez l’arrêter dans Paramètres → Préférences.",
          ],
        },
        {
          kind: "p",
          text: "Ces demandes contiennent le nom ou le code des titres que vous suivez ou consultez, jamais une quantité ni un montant. Comme tout site, chaque service voit l’adresse IP d’où vient la demande. Un lien que vous ouvrez, vers un article ou un graphique, vous mène sur un site qui a ses propres règles.",
        },
      ],
    },
    {
      id: "bug-reports",
      title: "4. Les rapports de bug",
      body: [
        {
          kind: "p",
          text: "Après une erreur, ou depuis Paramètres → À propos, KVN prépare un e-mail que vous relisez. Il contient :",
        },
        {
          kind: "ul",
          items: [
            "la version de l’application",
            "la page ouverte",
            "la date et l’heure",
            "le nom et la version du navigateur",
            "le message d’erreur et sa trace technique, raccourcis et débarrassés de ce qui ressemble à une clé API",
            "la liste des éléments affichés au moment de l’erreur",
          ],
        },
        {
          kind: "note",
          tone: "info",
          text: "C’est votre logiciel de messagerie qui l’envoie, quand vous le décidez. Rien ne part tout seul.",
        },
        { kind: "p", text: `Les rapports arrivent à l’adresse ${SUPPORT_EMAIL}.` },
      ],
    },
    {
      id: "pas-de-tracking",
      title: "5. Aucun suivi",
      body: [
        { kind: "p", text: "KVN ne contient :" },
        {
          kind: "ul",
          items: [
            "aucun service de mesure d’audience",
            "aucun service de suivi des erreurs",
            "aucun cookie de suivi",
            "aucune prise d’empreinte de votre appareil",
          ],
        },
        {
          kind: "note",
          tone: "info",
          text: "Si un envoi automatique des erreurs était ajouté un jour, il serait éteint au départ, annoncé, et vous seul pourriez l’activer.",
        },
      ],
    },
    {
      id: "droits-rgpd",
      title: "6. Vos droits",
      body: [
        {
          kind: "p",
          text: "Le règlement européen (RGPD) vous donne des droits sur vos données. Comme elles sont chez vous, vous les exercez dans l’application :",
        },
        {
          kind: "ul",
          items: [
            "**Accès** : exportez une sauvegarde depuis l’onglet Données. C’est un fichier JSON lisible.",
            "**Effacement** : Paramètres → Données → Réinitialiser le portefeuille, en cochant aussi le patrimoine. Pour ne rien laisser, désinstallez l’application ou effacez les données du site dans votre navigateur.",
            "**Portabilité** : la même sauvegarde se relit sur un autre appareil.",
            "**Opposition** : choisissez un autre fournisseur d’IA, ou aucun.",
          ],
        },
        { kind: "p", text: `Pour toute autre demande : \`${SUPPORT_EMAIL}\`.` },
      ],
    },
    {
      id: "modifications",
      title: "7. Les modifications de cette page",
      body: [
        {
          kind: "p",
          text: `Cette politique change quand l’application change. La date de sa dernière mise à jour figure en haut de cette page. Un changement important est annoncé dans l’historique des versions, qui s’ouvre en cliquant sur le numéro de version dans Paramètres → À propos.`,
        },
      ],
    },
  ],
};
