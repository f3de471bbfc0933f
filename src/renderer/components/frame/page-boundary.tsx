import { Button } from "@renderer/components/ui";
import { reportUncaughtError } from "@renderer/lib/boot/uncaught-errors";
import { errorMessage } from "@shared/errors";
import { CircleAlert } from "lucide-react";
import { Component, type ReactNode } from "react";

interface PageBoundaryState {
  failure: string | null;
}

/** Without it, one page that fails to draw would blank the window and take the other pages' work along. */
export class PageBoundary extends Component<{ children: ReactNode }, PageBoundaryState> {
  override state: PageBoundaryState = { failure: null };

  static getDerivedStateFromError(error: unknown): PageBoundaryState {
    return { failure: errorMessage(error) };
  }

  override componentDidCatch(error: unknown): void {
    reportUncaughtError(error);
  }

  override render(): ReactNode {
    if (this.state.failure === null) return this.props.children;
    return (
      <div className="flex h-full flex-col items-center justify-center gap-2 p-6 text-center">
        <CircleAlert className="size-8 text-gray-500" strokeWidth={1.4} />
        <h1 className="text-base font-semibold">这个页面出错了</h1>
        <p className="max-w-md text-xs text-gray-400 wrap-anywhere">{this.state.failure}</p>
        <Button className="mt-2" onClick={() => this.setState({ failure: null })}>
          重新打开
        </Button>
      </div>
    );
  }
}
