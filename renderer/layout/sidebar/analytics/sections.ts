import type { OutlineIconName } from "../../../kit/icons/outline-icons";

/** The two directories of a company's own documents, as the sidebar names them. */
export const analyticsSections = {
  views: {
    word: "vues",
    label: "Vues",
    icon: "chart-column",
    entryIcon: "chart-column",
    empty: "Aucune vue",
    restore: {
      menu: "Restaurer des vues",
      title: "Restaurer les vues",
      placeholder: "Rechercher une vue...",
      empty: "Aucune vue à restaurer",
    },
  },
  reports: {
    word: "rapports",
    label: "Rapports",
    icon: "book-open-text",
    entryIcon: "file-text",
    empty: "Aucun rapport",
    restore: {
      menu: "Restaurer des rapports",
      title: "Restaurer les rapports",
      placeholder: "Rechercher un rapport...",
      empty: "Aucun rapport à restaurer",
    },
  },
} as const satisfies Record<
  string,
  { icon: OutlineIconName; entryIcon: OutlineIconName } & Record<string, unknown>
>;
