#pragma once

#include "runner/camera_method_bridge/camera_method_bridge.h"

class ICPtpLiveView;

// Canon EOS cameras on the cable. Names, arguments and answers on "booth/camera/method":
//
//   iccUsbPresence        present: bool            null
//   iccListDevices                                 [{deviceId "iccptp:UID", uniqueID, name, modelID, manufacturer,
//                                                    isExternal}]
//   iccConnectCamera      deviceId: text           {success, deviceId, deviceName}       or ICC_CONNECT_FAILED
//   iccDisconnectCamera                            {success}                             or ICC_CLOSE_UNCONFIRMED
//   iccStartLiveView                               {success}                             or ICC_LV_START_FAILED
//   iccStopLiveView                                {success}
//   iccCapturePhoto                                {success, rawPath, width, height, deviceName, elapsedMs, deviceId}
//                                                                                        or ICC_CAPTURE_FAILED
//   iccGetState                                    {connected, quarantined, recovering, liveView, frameCount} and,
//                                                  with a camera, {deviceName, deviceId}
//   iccPreFocus                                    {success}                             or PREFocus_FAILED
//   iccCancelPreFocus                              {success}
//   iccGetAllProperties                            [{code, name, valueKnown, options: [integer], current}]
//   iccGetProperty        propCode: integer        one such map, or null
//   iccSetProperty        propCode, value: integer bool: the camera confirmed the value
//   iccMirrorJpeg         bytes                    bytes, or null when it is no picture
//
// Missing or mistyped arguments answer INVALID_ARGS. "current" is missing until the camera has told the value.
//
// The stream "booth/camera/icc_lv" carries a byte array for each live frame (one JPEG), and for each event a map with
// "event", "epoch" and:
//
//   iccDeviceListChanged
//   iccConnectionStage       stage "sessionOpening" or "recovering", deviceId
//   iccDeviceConnected       deviceId, deviceName
//   iccDeviceDisconnected
//   iccPreviewFailed         message
//   iccPhotoRescued          path: of a photo that came after its capture had failed
//   iccPropertiesChanged     properties: [the maps of iccGetAllProperties]
void addEosCameraMethods(CameraMethodBridge &bridge, ICPtpLiveView &cameras);
