import { CreateAccountHost } from "../../features/accounts/dialogs/CreateAccountHost";
import { RestoredNotice } from "../../features/backup/RestoredNotice";
import { AddDiscoveryHost } from "../../features/decisions/discovery/AddDiscoveryHost";
import { ImageImportHost } from "../../features/import/ai/ImageImportHost";
import { ImportBrokerHost } from "../../features/import/dialog/ImportBrokerHost";
import { PositionDetailHost } from "../../features/instrument/PositionDetailHost";
import { WealthDialogsHost } from "../../features/networth/WealthDialogsHost";
import { TaxSummaryHost } from "../../features/taxSummary/TaxSummaryHost";

/** The dialogs that any page may ask for, each drawn by its own feature over whatever page is open. */
export function FeatureDialogs() {
  return (
    <>
      <PositionDetailHost />
      <AddDiscoveryHost />
      <TaxSummaryHost />
      <ImportBrokerHost />
      <ImageImportHost />
      <WealthDialogsHost />
      <CreateAccountHost />
      <RestoredNotice />
    </>
  );
}
