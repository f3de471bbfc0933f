import { invoke } from "@renderer/lib/requests/invoke";
import { useEffect, useState } from "react";

export function useTrustGuide() {
  const [due, setDue] = useState(false);

  useEffect(() => {
    invoke("first-run:should-show-guide").then(setDue, () => {});
  }, []);

  /** A guide that could not be recorded goes all the same, and comes again at the next start. */
  const confirm = async () => {
    await invoke("first-run:mark-shown").catch(() => {});
    setDue(false);
  };

  return { due, confirm };
}
