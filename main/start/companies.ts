/*
 * Loads the company services only when the start reaches them, registers their requests with the
 * shell and sets off three jobs in the background. The caller waits for the loading alone: closing
 * the folders, finishing deletions and clearing old chat drops each log their own failure, so none
 * of them can stop the start.
 */
import type { Application } from "../application";
import type { CompanyServices } from "../companies/services";
import { log } from "../logs/logger";
import type { AgentServerStart } from "./agent-server";

/** Loads the company services; no page can ask for them before its window opens. */
export async function openCompanies(
  application: Application,
  programFolder: string,
  { requests, ended }: Pick<AgentServerStart, "requests" | "ended">,
): Promise<CompanyServices> {
  const [{ CompanyServices }, { registerCompanyIpc }] = await Promise.all([
    import("../companies/services"),
    import("../companies/requests"),
  ]);
  const companies = new CompanyServices(application, programFolder, requests);
  registerCompanyIpc(application.shell.messages, companies);
  companies.folders.closeToOthers().catch((error: unknown) => {
    log.warn("companies’ folders could not be closed to others", { error });
  });
  // Their conversations lie with the agent server.
  void ended
    .then(() => companies.finishDeletions())
    .catch((error: unknown) => {
      // The promise `ended` also settles after a failed start and never rejects, so what arrives
      // here comes from finishDeletions.
      log.warn("deleted companies could not be looked for", { error });
    });
  // Not awaited: cleanDrops catches its own errors, a failed import included.
  void cleanDrops(companies.folders.workingFolders, application.userData);
  return companies;
}

async function cleanDrops(workingFolders: string, userData: string): Promise<void> {
  try {
    const { cleanupChatDrops } = await import("../companies/drops/drops");
    const cleaned = await cleanupChatDrops(workingFolders, userData, Date.now());
    if (cleaned > 0) log.info("cleaned stale Tolvo chat drops", { cleaned });
  } catch (error) {
    log.warn("failed to cleanup Tolvo chat drops", { error });
  }
}
