import { getAnnotationSchema } from "./annotation/get-annotation-schema";
import { bankAction } from "./bank/bank-action";
import { reconciliationAction } from "./bank/reconciliation-action";
import { databaseHealth } from "./connection/database-health";
import { setDatabase } from "./connection/set-database";
import type { Tool } from "./core/tool";
import { fiscalAction } from "./declarations/fiscal-action";
import { databaseDocument, documentDetail } from "./detail/document-tools";
import { documentAction } from "./document-action/document-action";
import { entityAction } from "./entities/entity-action";
import { accountingAction } from "./entries/accounting-action";
import { fecAction } from "./exports/fec-action";
import { invoiceAction } from "./invoicing/invoice-action";
import { odManualAction } from "./manual-entries/od-manual-action";
import { setWorkContext } from "./periods/set-work-context";
import { workContexts } from "./periods/work-contexts";
import { qualificationAction } from "./qualification/qualification-action";
import { databaseTableRows } from "./reading/database-table-rows";
import { databaseTables } from "./reading/database-tables";
import { query } from "./reading/query";
import { view } from "./reading/view";
import { viewWrite } from "./reading/view-write";
import { reportExportPdf } from "./reports/export-pdf";
import { reportGenerate } from "./reports/generate-report";
import { initCompany } from "./setup/init-company";
import { initFiscalConfig } from "./setup/init-fiscal-config";
import { initFixedAssetDefaults } from "./setup/init-fixed-asset-defaults";
import { treasuryAction } from "./treasury/treasury-action";
import { undoAction } from "./undo/undo-action";
import { ikAction } from "./vehicles/ik-action";
import { periodAction } from "./workflow/period-action";
import { workflowStatus } from "./workflow/workflow-status";

/** Every tool that this server offers. */
export const tools = [
  setDatabase,
  databaseHealth,
  databaseTables,
  databaseTableRows,
  databaseDocument,
  documentDetail,
  query,
  view,
  viewWrite,
  workContexts,
  setWorkContext,
  workflowStatus,
  documentAction,
  entityAction,
  qualificationAction,
  bankAction,
  reconciliationAction,
  accountingAction,
  odManualAction,
  invoiceAction,
  ikAction,
  periodAction,
  fiscalAction,
  fecAction,
  treasuryAction,
  reportGenerate,
  reportExportPdf,
  undoAction,
  initCompany,
  initFiscalConfig,
  initFixedAssetDefaults,
  getAnnotationSchema,
] as const satisfies readonly Tool[];
