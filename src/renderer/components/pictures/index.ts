export { FilePicture, Picture } from "./picture";
export { OnPicture, PictureTile } from "./picture-tile";
export { PictureViewer } from "./picture-viewer";
