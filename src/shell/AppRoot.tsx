import { VaultGate } from "../features/vault/lock/VaultGate";
import { App } from "./App";

/** The vault's gate holds the container in which the application and all that floats above it live. */
export function AppRoot() {
  return (
    <VaultGate>
      <App />
    </VaultGate>
  );
}
