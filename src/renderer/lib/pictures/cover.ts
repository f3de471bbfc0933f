// A store's or category's cover is stored relative to the library root, so that the library can move.
// Covers from before that, and a file that was picked but not yet copied, have an absolute path.

import { invoke } from "@renderer/lib/requests/invoke";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { useEffect, useState } from "react";
import { toGravomiFileUrl, withSlashes } from "./file-url";

type OptionalPath = string | null | undefined;

const COVER_EDGE_PX = 128;
const URL_OR_ABSOLUTE = /^(?:(?:file|gravomi-file|data|https?):|[a-z]:[/\\]|[/\\])/i;

export function isCoverRelPath(path: OptionalPath): boolean {
  return !!path && !URL_OR_ABSOLUTE.test(path);
}

function coverAbsPath(coverPath: OptionalPath, libraryRoot: OptionalPath): string | null {
  if (!coverPath) return null;
  if (!isCoverRelPath(coverPath)) return coverPath;

  const root = withSlashes(hostLibraryRoot() || libraryRoot || "");
  if (!root) return null;
  const joined = withSlashes(`${root}/${coverPath}`).replace(/\/+/g, "/");
  // The two slashes that open a network share are no repetition.
  return /^\/\/[^/]/.test(root) ? `/${joined}` : joined;
}

/** The window may refuse the "file:" address of an absolute path; `useCoverSrc` shows those too. */
export function coverUrl(coverPath: OptionalPath, libraryRoot: OptionalPath): string {
  const path = coverAbsPath(coverPath, libraryRoot);
  if (!path) return "";
  if (isCoverRelPath(coverPath)) return toGravomiFileUrl(path);
  return `file://${withSlashes(path).replace(/^\/?/, "/")}`;
}

/** The source for an image element: empty while it loads, and when there is nothing to show. */
export function useCoverSrc(coverPath: OptionalPath, libraryRoot: OptionalPath): string {
  const hostRoot = useRemoteStore((state) => hostLibraryRoot(state.status));
  const [preview, setPreview] = useState({ path: "", src: "" });

  useEffect(() => {
    if (!coverPath || isCoverRelPath(coverPath)) return;
    let current = true;
    void loadPreview(coverPath).then((src) => current && setPreview({ path: coverPath, src }));
    return () => {
      current = false;
    };
  }, [coverPath]);

  if (isCoverRelPath(coverPath)) return coverUrl(coverPath, hostRoot || libraryRoot);
  return preview.path === coverPath ? preview.src : "";
}

function hostLibraryRoot(status = useRemoteStore.getState().status): string | undefined {
  return status?.mode === "remote" ? status.serverInfo?.libraryRoot : undefined;
}

/** By path, both the requests on their way and the answered ones. */
const previews = new Map<string, Promise<string>>();

function loadPreview(path: string): Promise<string> {
  const preview =
    previews.get(path) ??
    invoke("fs:read-data-uri", { path, maxEdge: COVER_EDGE_PX }).catch(() => {
      previews.delete(path);
      return "";
    });
  previews.set(path, preview);
  return preview;
}
