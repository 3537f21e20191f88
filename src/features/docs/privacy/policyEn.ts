/*
 * Holds the English wording of the privacy policy as one constant, with no logic of its own. A
 * short introduction and a summary come first, then sections whose bodies are sequences of
 * paragraphs, lists, tables and notes, told apart by their kind. The support address and the link
 * to the English legal notice are inserted once, when the module loads; everything else is literal
 * text. The French policy has the same section ids and the same blocks in the same order, but the
 * shared type checks only the shape of each, so a change of substance has to be made in both by
 * hand.
 */
import { LEGAL_PAGES, SUPPORT_EMAIL } from "../../../platform/product";
import type { PrivacyPolicy } from "./policy";

/**
 * Section ids are the same as in the French policy, so a new title doesn't call for a new id.
 * Numbers are typed into the titles: the first section has none, so "1." is the second entry of
 * the array. Texts refer to sections 2, 3 and 4 by these numbers, so inserting or moving a section
 * means renumbering titles and references together. The table has two headers and each row two
 * cells; the type doesn't compare these counts. In section 6 the support address stands between
 * escaped backticks, which makes it Markdown code, whereas the first section writes it as a mailto
 * link.
 */
export const PRIVACY_POLICY_EN: PrivacyPolicy = {
  intro:
    "Kestrovane (KVN) keeps your wealth on your device. This page says what is kept there, what leaves it, when, and who receives it.",
  tldr: [
    "**Your data live on your device**, not on the publisher's servers.",
    "**No tracking**: no telemetry, no analytics, no advertising cookie.",
    "**Your API keys stay on your device.** They travel with each request for an analysis to the AI provider, and KVN's relay never stores them.",
    "**The AI provider that you choose** receives only the data of the analysis in progress. Some process data outside the European Union. With Ollama nothing leaves your machine.",
    "**No account** to create.",
  ],
  sections: [
    {
      id: "editeur",
      title: "Who publishes the application",
      body: [
        {
          kind: "p",
          text: `Kestrovane publishes the application. Its postal address and contact details are in the [legal notice](${LEGAL_PAGES.en}).`,
        },
        {
          kind: "note",
          tone: "info",
          text: "The publisher keeps no personal data on its servers. On a computer, the relay that fetches quotes runs on your own machine. On Android, some requests pass through the publisher's relay, which records nothing of them. The presentation site and the downloads are hosted in France.",
        },
        {
          kind: "p",
          text: `A question? Write to [${SUPPORT_EMAIL}](mailto:${SUPPORT_EMAIL}), or use the "Contact support" button in Settings → About.`,
        },
      ],
    },
    {
      id: "donnees-locales",
      title: "1. The data kept on your device",
      body: [
        {
          kind: "p",
          text: "They lie in the storage of the browser or of the application. The desktop version keeps them in a folder of your computer:",
        },
        {
          kind: "ul",
          items: [
            "your accounts, your positions and your transaction journal",
            "the net worth entered by hand: checking accounts, savings, property, loans",
            "your settings",
            "the results of AI analyses",
            "the API key of each provider that you have set up",
            "the record of your AI usage",
          ],
        },
        {
          kind: "p",
          text: "They leave the device only in these cases. Requests for quotes and news, which name securities only, are described in section 3.",
        },
        {
          kind: "ul",
          items: [
            "you export a backup from the Data tab",
            "you transfer your data to another of your devices, encrypted and protected by a PIN",
            "you start an AI analysis (section 2)",
            "you send a bug report (section 4)",
          ],
        },
      ],
    },
    {
      id: "donnees-ia",
      title: "2. What the AI provider receives",
      body: [
        {
          kind: "p",
          text: "Nothing is sent until you ask for an analysis. The active provider then receives:",
        },
        {
          kind: "table",
          headers: ["Analysis", "Data sent"],
          rows: [
            [
              "Analysis of a sector",
              "The sector, then the name, symbol and price of your securities in it, and recent press articles. No quantities, no amounts.",
            ],
            [
              "In-depth analysis of a security",
              "The name, symbol and price of the security, and recent press articles.",
            ],
            [
              "Import of a document",
              "The text of the document that you chose, with all it contains.",
            ],
            [
              "Import of screenshots",
              "The whole picture. **Hide your name and account numbers** before the import, and **crop what isn't needed**.",
            ],
          ],
        },
        {
          kind: "p",
          text: "Requests pass through KVN's relay, which hands them on and records nothing. Your API key travels with each request: it is what identifies you to the provider.",
        },
        {
          kind: "p",
          text: "Each provider applies its own rules. This is where it processes data:",
        },
        {
          kind: "ul",
          items: [
            "[Gemini (Google)](https://ai.google.dev/gemini-api/terms): United States",
            "[Cerebras](https://www.cerebras.ai/privacy-policy): United States",
            "[Groq](https://groq.com/privacy-policy): United States",
            "[Mistral](https://mistral.ai/terms): European Union",
            "[Claude (Anthropic)](https://www.anthropic.com/legal/privacy): United States",
            "[OpenAI](https://openai.com/policies/privacy-policy/): United States",
            "[DeepSeek](https://cdn.deepseek.com/policies/en-US/deepseek-privacy-policy.html): **China**",
            "[Grok (xAI)](https://x.ai/legal/privacy-policy): United States",
            "[Perplexity](https://www.perplexity.ai/hub/legal/privacy-policy): United States",
            "[OpenRouter](https://openrouter.ai/privacy): United States, then the country of the chosen model",
            "Ollama: your own machine",
          ],
        },
        {
          kind: "note",
          tone: "warn",
          text: "Outside the European Union your data don't always enjoy the same protection. If this matters to you, choose Mistral or Ollama.",
        },
      ],
    },
    {
      id: "donnees-marche",
      title: "3. Quotes, news and new versions",
      body: [
        {
          kind: "p",
          text: "To show up-to-date data, KVN asks these public services:",
        },
        {
          kind: "ul",
          items: [
            "**Yahoo Finance**: quotes, price histories, company data, exchange rates and the search for securities",
            "**OpenFIGI**: finding a security's symbol from its ISIN or CUSIP",
            "**SEC EDGAR** (American regulator): financial statements of companies listed in the United States, and quarterly filings of large investors. This service requires a contact address: KVN gives that of its support, or yours if you named one at the start.",
            "**FRED** (Federal Reserve Bank of St. Louis) and **the Bank for International Settlements**: policy rates and government bond yields",
            "**Google News and Bing News**: recent articles on a security or a sector",
            "**KVN's download server**: once a day, a public file says whether there is a new version. You can stop this in Settings → Preferences.",
          ],
        },
        {
          kind: "p",
          text: "These requests hold the name or symbol of the securities that you follow or look at, never a quantity or an amount. Like any web site, each service sees the IP address from which the request comes. A link that you open, to an article or a chart, takes you to a site with rules of its own.",
        },
      ],
    },
    {
      id: "bug-reports",
      title: "4. Bug reports",
      body: [
        {
          kind: "p",
          text: "After an error, or from Settings → About, KVN prepares an e-mail that you read first. It holds:",
        },
        {
          kind: "ul",
          items: [
            "the version of the application",
            "the open page",
            "the date and time",
            "the name and version of the browser",
            "the error message and its technical trace, shortened and rid of anything that looks like an API key",
            "the list of the elements shown when the error occurred",
          ],
        },
        {
          kind: "note",
          tone: "info",
          text: "Your own mail program sends it, when you decide to. Nothing leaves by itself.",
        },
        { kind: "p", text: `Reports arrive at ${SUPPORT_EMAIL}.` },
      ],
    },
    {
      id: "pas-de-tracking",
      title: "5. No tracking",
      body: [
        { kind: "p", text: "KVN contains:" },
        {
          kind: "ul",
          items: [
            "no analytics service",
            "no error-tracking service",
            "no tracking cookie",
            "no fingerprinting of your device",
          ],
        },
        {
          kind: "note",
          tone: "info",
          text: "Should automatic error reports ever be added, they would be off at first, announced, and yours alone to switch on.",
        },
      ],
    },
    {
      id: "droits-rgpd",
      title: "6. Your rights",
      body: [
        {
          kind: "p",
          text: "The European regulation (GDPR) gives you rights over your data. Since they are with you, you exercise them in the application:",
        },
        {
          kind: "ul",
          items: [
            "**Access**: export a backup from the Data tab. It is a readable JSON file.",
            "**Erasure**: Settings → Data → Reset the portfolio, ticking the net worth as well. To leave nothing behind, uninstall the application or clear the site's data in your browser.",
            "**Portability**: the same backup can be read on another device.",
            "**Objection**: choose another AI provider, or none.",
          ],
        },
        { kind: "p", text: `For any other request: \`${SUPPORT_EMAIL}\`.` },
      ],
    },
    {
      id: "modifications",
      title: "7. Changes to this page",
      body: [
        {
          kind: "p",
          text: `This policy changes when the application does. The date of its last update stands at the top of this page. A significant change is announced in the version history, which opens with a click on the version number in Settings → About.`,
        },
      ],
    },
  ],
};
