/** What a service has answered with success. The page of a proxy or of a wrong address is no JSON. */
export function parseAnswer(body: Buffer | string): unknown {
  try {
    return JSON.parse(String(body));
  } catch {
    throw new Error("收到的不是云端服务的回答，请检查服务地址（Base URL）和网络");
  }
}
