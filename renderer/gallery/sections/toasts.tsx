/*
 * Offers one button for each sample toast, so that its look can be called up by hand. A click
 * passes the sample to showToast, and the toast region is mounted right below the buttons.
 */
import { For } from "solid-js";
import { Button } from "../../kit/button/button";
import { showToast, Toast, type ToastOptions } from "../../kit/toast/toast";
import type { Section } from "../section";

/**
 * The key is the button's label, and the buttons stand in the order written here. A value is
 * either a bare text or full options; an action takes a function, or the word dismiss in place of
 * one.
 */
const samples: Record<string, ToastOptions | string> = {
  Text: "Copie enregistrée dans le dossier de l’entreprise.",
  "Title alone": { title: "Écriture validée", variant: "success", icon: "circle-check" },
  Error: {
    variant: "error",
    title: "Erreur",
    description:
      "Le relevé du 30/11/2026 n’a pas pu être importé\u00a0: le solde de départ (12\u00a0480,35\u00a0€) ne correspond pas au solde de fin du relevé précédent (12\u00a0408,35\u00a0€). Vérifiez les deux documents avant de recommencer l’import.",
  },
  "Long title": {
    title: "Rapprochement automatique des mouvements bancaires de l’exercice 2026",
    description: "148 mouvements rapprochés",
  },
  Actions: {
    icon: "download",
    title: "Mise à jour disponible",
    description: "La version 1.4.2 est prête à être installée.",
    persistent: true,
    actions: [
      { label: "Installer et redémarrer", onClick: () => {} },
      { label: "Plus tard", onClick: "dismiss" },
    ],
  },
  Persistent: { title: "Préparation de la déclaration…", variant: "loading", persistent: true },
};

function Toasts() {
  return (
    <>
      <div class="gallery-row">
        <For each={Object.entries(samples)}>
          {([name, options]) => (
            <Button size="large" onClick={() => showToast(options)}>
              {name}
            </Button>
          )}
        </For>
      </div>
      <Toast.Region />
    </>
  );
}

export default { title: "Toasts", component: Toasts } satisfies Section;
