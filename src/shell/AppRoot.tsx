import { App } from "./App";

/** The application and all that floats above it lie in one container, which a lock can make inert. */
export function AppRoot() {
  return (
    <div id="kvn-app" className="h-full">
      <App />
    </div>
  );
}
