import { createSimpleContext } from "../kit/context";
import type { DirectoryReader } from "../sync/stores/directory-store";

interface MessageDataProps {
  data: DirectoryReader;
  /** The company's working folder: paths are shown as seen from it. */
  directory: string;
  onNavigateToSession?: ((sessionID: string) => void) | undefined;
  sessionHref?: ((sessionID: string) => string | undefined) | undefined;
}

/** All that messages know of the page around them. */
export const { provider: DataProvider, use: useData } = createSimpleContext({
  name: "Data",
  gate: false,
  init: (props: MessageDataProps) => ({
    get store() {
      return props.data;
    },
    get directory() {
      return props.directory;
    },
    get navigateToSession() {
      return props.onNavigateToSession;
    },
    get sessionHref() {
      return props.sessionHref;
    },
  }),
});
