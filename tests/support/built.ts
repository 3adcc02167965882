import { ensureBuild } from "../../scripts/build.mjs";

/** What starts the application needs it built; all other tests take the sources as they are. */
export default () => ensureBuild();
