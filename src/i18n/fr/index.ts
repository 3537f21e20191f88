import accountDetail from "./accountDetail.json";
import accountErrors from "./accountErrors.json";
import accountTag from "./accountTag.json";
import accountType from "./accountType.json";
import activeProviderBadge from "./activeProviderBadge.json";
import addDiscovery from "./addDiscovery.json";
import addPosition from "./addPosition.json";
import aiAuth from "./aiAuth.json";
import aiDisclaimer from "./aiDisclaimer.json";
import aide from "./aide.json";
import aiError from "./aiError.json";
import aiProviderSwitch from "./aiProviderSwitch.json";
import aiProviders from "./aiProviders.json";
import allocation from "./allocation.json";
import analysisStore from "./analysisStore.json";
import apiKeySetup from "./apiKeySetup.json";
import avPerCard from "./avPerCard.json";
import backup from "./backup.json";
import batchAnalysis from "./batchAnalysis.json";
import biometric from "./biometric.json";
import brokerImport from "./brokerImport.json";
import bugReport from "./bugReport.json";
import calendarExport from "./calendarExport.json";
import centralBankCalendar from "./centralBankCalendar.json";
import changelog from "./changelog.json";
import collapsibleSection from "./collapsibleSection.json";
import common from "./common.json";
import compareColumns from "./compareColumns.json";
import compareTab from "./compareTab.json";
import comptes from "./comptes.json";
import damagedData from "./damagedData.json";
import dataSources from "./dataSources.json";
import decisions from "./decisions.json";
import decouverte from "./decouverte.json";
import deletePosition from "./deletePosition.json";
import demoGuard from "./demoGuard.json";
import demoMode from "./demoMode.json";
import diagnostic from "./diagnostic.json";
import dialogs from "./dialogs.json";
import discovery from "./discovery.json";
import dividends from "./dividends.json";
import duration from "./duration.json";
import errorBoundary from "./errorBoundary.json";
import etfProfile from "./etfProfile.json";
import evolutionCard from "./evolutionCard.json";
import expertSettings from "./expertSettings.json";
import financials from "./financials.json";
import firstDepositBanner from "./firstDepositBanner.json";
import household from "./household.json";
import ifuExport from "./ifuExport.json";
import imageImport from "./imageImport.json";
import installPrompt from "./installPrompt.json";
import investors from "./investors.json";
import juniorClassifier from "./juniorClassifier.json";
import juniorHint from "./juniorHint.json";
import licensesDialog from "./licensesDialog.json";
import manualSupport from "./manualSupport.json";
import manualTx from "./manualTx.json";
import marches from "./marches.json";
import marketFlag from "./marketFlag.json";
import marketStatus from "./marketStatus.json";
import maturityScore from "./maturityScore.json";
import metalChip from "./metalChip.json";
import mobileHeader from "./mobileHeader.json";
import nav from "./nav.json";
import newsSources from "./newsSources.json";
import notSecureContext from "./notSecureContext.json";
import obsoleteParser from "./obsoleteParser.json";
import ollamaClient from "./ollamaClient.json";
import onboarding from "./onboarding.json";
import openedBackup from "./openedBackup.json";
import parametres from "./parametres.json";
import parserVersioning from "./parserVersioning.json";
import patrimoine from "./patrimoine.json";
import peaFiscal from "./peaFiscal.json";
import portfolio from "./portfolio.json";
import portfolioFilters from "./portfolioFilters.json";
import portfolioTable from "./portfolioTable.json";
import positionDetail from "./positionDetail.json";
import positionTxHistory from "./positionTxHistory.json";
import preciousMetals from "./preciousMetals.json";
import privacyDialog from "./privacyDialog.json";
import projection from "./projection.json";
import projectionFiscaliteFr from "./projectionFiscaliteFr.json";
import pwaToast from "./pwaToast.json";
import qrExport from "./qrExport.json";
import qrImport from "./qrImport.json";
import reconcile from "./reconcile.json";
import repartitionChart from "./repartitionChart.json";
import riskIndicators from "./riskIndicators.json";
import riskVerdict from "./riskVerdict.json";
import saveFile from "./saveFile.json";
import sectorDrilldown from "./sectorDrilldown.json";
import sectors from "./sectors.json";
import settings from "./settings.json";
import sidebar from "./sidebar.json";
import statCard from "./statCard.json";
import support from "./support.json";
import synthese from "./synthese.json";
import technical from "./technical.json";
import transactions from "./transactions.json";
import txDialogs from "./txDialogs.json";
import upcomingEarnings from "./upcomingEarnings.json";
import update from "./update.json";
import userDocs from "./userDocs.json";
import utils from "./utils.json";
import valuationVerdict from "./valuationVerdict.json";
import vaultGate from "./vaultGate.json";
import verdictAggregation from "./verdictAggregation.json";
import versement from "./versement.json";
import versementsProgrammes from "./versementsProgrammes.json";

/** Every French interface text, by namespace. */
export const messagesFr = {
  openedBackup,
  sectors,
  statCard,
  avPerCard,
  evolutionCard,
  privacyDialog,
  upcomingEarnings,
  saveFile,
  userDocs,
  utils,
  valuationVerdict,
  riskVerdict,
  verdictAggregation,
  dividends,
  portfolioTable,
  sectorDrilldown,
  imageImport,
  notSecureContext,
  accountErrors,
  analysisStore,
  accountTag,
  accountType,
  aiError,
  aiProviders,
  aiProviderSwitch,
  activeProviderBadge,
  errorBoundary,
  sidebar,
  etfProfile,
  riskIndicators,
  collapsibleSection,
  firstDepositBanner,
  juniorClassifier,
  juniorHint,
  mobileHeader,
  peaFiscal,
  marketFlag,
  metalChip,
  portfolioFilters,
  positionTxHistory,
  technical,
  allocation,
  addDiscovery,
  aide,
  decouverte,
  pwaToast,
  demoGuard,
  demoMode,
  brokerImport,
  biometric,
  bugReport,
  centralBankCalendar,
  changelog,
  backup,
  ollamaClient,
  parserVersioning,
  obsoleteParser,
  manualTx,
  manualSupport,
  versement,
  versementsProgrammes,
  newsSources,
  installPrompt,
  expertSettings,
  maturityScore,
  damagedData,
  dataSources,
  preciousMetals,
  compareColumns,
  compareTab,
  apiKeySetup,
  ifuExport,
  onboarding,
  aiAuth,
  repartitionChart,
  transactions,
  addPosition,
  nav,
  reconcile,
  patrimoine,
  synthese,
  comptes,
  deletePosition,
  calendarExport,
  projectionFiscaliteFr,
  projection,
  marches,
  duration,
  marketStatus,
  decisions,
  settings,
  accountDetail,
  parametres,
  positionDetail,
  discovery,
  dialogs,
  txDialogs,
  portfolio,
  household,
  qrImport,
  qrExport,
  batchAnalysis,
  common,
  licensesDialog,
  support,
  update,
  financials,
  investors,
  aiDisclaimer,
  diagnostic,
  vaultGate,
};
