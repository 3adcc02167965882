export { frenchDays } from "../../platform/accounting/records/texts";
