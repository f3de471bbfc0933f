import { Loading } from "@renderer/components/ui";
import { type ComponentType, useEffect, useState } from "react";

/**
 * A component whose code is fetched when it is first shown. React's own `lazy` holds its placeholder for
 * 300 ms once it has appeared, and these files come from the local disk in a few.
 */
export function lazyComponent<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Placeholder: ComponentType = Loading,
): ComponentType<Props> {
  let cached: ComponentType<Props> | undefined;

  return function LazyComponent(props) {
    const [Loaded, setLoaded] = useState(() => cached);
    useEffect(() => {
      if (Loaded) return;
      load().then(
        (component) => {
          cached = component;
          setLoaded(() => component);
        },
        // Thrown while rendering, the failure reaches the nearest error boundary.
        (error) =>
          setLoaded(() => {
            throw error;
          }),
      );
    }, [Loaded]);
    return Loaded ? <Loaded {...props} /> : <Placeholder />;
  };
}
