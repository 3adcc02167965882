const workerAddress = /startConfined\(\s*new URL\("([^"]+)", import\.meta\.url\)/;

/**
 * A script that runs in a process of its own gets its packages bundled too; as a mere file it would look for
 * them beside it.
 * @type {import("rolldown").Plugin}
 */
export const workerBundles = {
  name: "worker-bundles",
  transform: {
    filter: { code: workerAddress },
    handler(code, importer) {
      const [address = "", script = ""] = workerAddress.exec(code) ?? [];
      const chunk = this.emitFile({ type: "chunk", id: script, importer });
      const start = `startConfined(new URL(import.meta.ROLLUP_FILE_URL_${chunk})`;
      // The lines stay where they are.
      return { code: code.replace(address, start), map: null };
    },
  },
};
