/**
 * Holds the release notes as plain data, written in French with an English version beside it. The
 * dialog shows the list in the order it stands in and marks the first release as the current one,
 * without sorting or comparing versions. A new release must therefore go to the front, carry the
 * same version as the application and have a date no earlier than the next one; the tests check
 * all three. A new type of change also needs an icon and a colour in the dialog, and a translated
 * label.
 */
export type ChangeType = "feature" | "improvement" | "fix" | "breaking";

/**
 * One line of a release. The dialog doesn't group or sort these lines. The lists below put
 * breaking changes first, then features, improvements and fixes, and a new release has to keep
 * that order by hand.
 */
interface ReleaseChange {
  type: ChangeType;
  /**
   * The French text, which is also what readers of English get when there is no translation. The
   * dialog uses it as the key of the row, so two changes of one release mustn't share the same
   * text.
   */
  description: string;
  /**
   * Optional in the type, so that a note which was never translated can still be shown. The
   * entries below all have it, because they are built with the helper that asks for it.
   */
  descriptionEn?: string;
}

export interface ChangelogRelease {
  /**
   * Written without the leading "v", which the dialog puts before it. It serves as the key of the
   * release in the list and must be unique there.
   */
  version: string;
  /** "YYYY-MM-DD" */
  date: string;
  /**
   * Small releases may go without: 3.11.0 has none, and its changes then follow the version and
   * date directly, with no heading between.
   */
  title?: string;
  /**
   * Goes with the French title. If only that one is given, it is shown in English too; an English
   * title alone would leave French readers without a heading.
   */
  titleEn?: string;
  changes: ReleaseChange[];
}

/**
 * Asks for both languages, though the type lets the English text be missing. A note added through
 * it can't be left untranslated by oversight, as the call wouldn't compile. The order is French
 * first, then English; both are plain strings, so swapping them would go unnoticed by the
 * compiler.
 */
function change(type: ChangeType, description: string, descriptionEn: string): ReleaseChange {
  return { type, description, descriptionEn };
}

/** Newest first; the first one is the running version. */
export const CHANGELOG: ChangelogRelease[] = [
  {
    version: "4.3.0",
    date: "2026-12-03",
    title: "Un journal plus sûr",
    titleEn: "A safer ledger",
    changes: [
      change(
        "feature",
        "Versements programmés : chaque échéance vous est proposée à sa date, jamais ajoutée toute seule.",
        "Scheduled contributions: each instalment is proposed on its day and never added by itself.",
      ),
      change(
        "feature",
        "Le journal accepte les montants avec une virgule ou un point.",
        "The ledger accepts amounts with a comma or a point.",
      ),
      change(
        "improvement",
        "Les listes longues défilent sans à-coups, même avec 10 000 transactions.",
        "Long lists scroll smoothly, even with 10,000 transactions.",
      ),
      change(
        "fix",
        "Ouvrir une transaction importée et enregistrer une note ne change plus ses frais.",
        "Opening an imported transaction and saving a note no longer changes its fees.",
      ),
      change(
        "fix",
        "Un versement saisi en retard ne modifie plus la date d'une valeur plus récente.",
        "A contribution entered late no longer changes the date of a more recent value.",
      ),
    ],
  },
  {
    version: "4.2.0",
    date: "2026-11-27",
    title: "Tout le foyer",
    titleEn: "The whole household",
    changes: [
      change(
        "feature",
        "Plusieurs titulaires : affichez les avoirs de chacun ou ceux du foyer.",
        "Several holders: show the assets of one of them or of the household.",
      ),
      change(
        "improvement",
        "Les plafonds du PEA sont comptés par titulaire.",
        "PEA ceilings are counted per holder.",
      ),
      change(
        "improvement",
        "Un compte archivé reste consultable et peut être rouvert.",
        "An archived account can still be read, and opened again.",
      ),
      change(
        "fix",
        "Les dates sans heure sont les mêmes dans tous les fuseaux horaires.",
        "Days without a time are the same in every time zone.",
      ),
    ],
  },
  {
    version: "4.1.0",
    date: "2026-09-07",
    title: "Affichage",
    titleEn: "Display",
    changes: [
      change(
        "feature",
        "Six thèmes et cinq couleurs d'accent.",
        "Six themes and five accent colours.",
      ),
      change(
        "improvement",
        "Les montants s'affichent en euros, en dollars ou en livres.",
        "Amounts are shown in euros, dollars or pounds.",
      ),
      change(
        "fix",
        "Un taux de change manquant garde sa dernière valeur connue.",
        "A missing exchange rate keeps its last known value.",
      ),
    ],
  },
  {
    version: "4.0.0",
    date: "2026-09-01",
    title: "Le patrimoine complet",
    titleEn: "Your whole wealth",
    changes: [
      change(
        "breaking",
        "Les positions d'un compte importé viennent désormais de son journal de transactions.",
        "The positions of an imported account now come from its transaction ledger.",
      ),
      change(
        "feature",
        "Comptes courants, livrets, immobilier et crédits rejoignent le portefeuille.",
        "Bank accounts, savings, property and loans join the portfolio.",
      ),
      change(
        "feature",
        "Assurance-vie et PER, avec leurs supports non cotés.",
        "Life insurance and PER contracts, with their unlisted funds.",
      ),
      change(
        "feature",
        "Coffre : vos données chiffrées sur cet appareil par un mot de passe.",
        "Vault: your data encrypted on this device with a password.",
      ),
      change(
        "improvement",
        "L'interface existe en français et en anglais.",
        "The interface speaks French and English.",
      ),
      change(
        "improvement",
        "La sauvegarde se restaure en entier ou pas du tout.",
        "A backup is restored wholly or not at all.",
      ),
    ],
  },
  {
    version: "3.11.0",
    date: "2026-08-23",
    changes: [
      change(
        "fix",
        "Un regroupement d'actions ajuste la quantité et le prix de revient.",
        "A reverse split adjusts the quantity and the cost.",
      ),
    ],
  },
  {
    version: "3.0.0",
    date: "2026-06-24",
    title: "Le journal des transactions",
    titleEn: "The transaction ledger",
    changes: [
      change(
        "feature",
        "Achats, ventes, dividendes et apports dans un seul journal, base des plus-values.",
        "Purchases, sales, dividends and deposits in one ledger, on which gains are based.",
      ),
    ],
  },
  {
    version: "2.5.0",
    date: "2026-06-04",
    changes: [
      change("feature", "Métaux précieux et crypto-actifs.", "Precious metals and crypto assets."),
      change(
        "improvement",
        "Recherche d'un titre par nom, ticker ou ISIN.",
        "Search for a security by name, ticker or ISIN.",
      ),
    ],
  },
  {
    version: "2.3.0",
    date: "2026-05-31",
    changes: [
      change(
        "feature",
        "Mode démo : un portefeuille fictif pour découvrir l'application.",
        "Demo mode: a made-up portfolio to discover the application.",
      ),
      change(
        "fix",
        "Les cours en pence sont convertis en livres.",
        "Prices in pence are converted to pounds.",
      ),
    ],
  },
  {
    version: "2.0.0",
    date: "2026-05-27",
    changes: [
      change(
        "feature",
        "Plusieurs comptes : PEA, compte-titres et plus.",
        "Several accounts: PEA, securities account and more.",
      ),
    ],
  },
  {
    version: "1.0.0",
    date: "2026-05-14",
    title: "Première version",
    titleEn: "First release",
    changes: [
      change(
        "feature",
        "Suivi d'un portefeuille d'actions et d'ETF, sur votre appareil seulement.",
        "Tracking of a portfolio of shares and ETFs, on your device only.",
      ),
    ],
  },
];
