export function WorkbenchPage() {
  return <h1 className="p-6 text-lg font-semibold">工作台</h1>;
}
